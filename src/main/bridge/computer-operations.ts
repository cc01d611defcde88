/** Bridge methods about the computer: who it is, its clock, its microphone, and other programs that open things on it. */
import os from 'node:os'
import { AES } from '@/base/common/cipher'
import { getDeviceId } from '@/base/main/device-id'
import { isMac } from '@/platform/main/facts'
import { onClockChange } from '@/platform/main/system-clock'
import { windowOf } from '../globals'
import { RelationServiceManager } from '../services/mac-services'
import { recallOfficeSoft } from '../services/tools/documents'
import { ToolsManager } from '../services/tools/tools-manager'
import type { BridgeHandlers } from '@/base/main/bridge'

/** This program, as the account service knows it. */
const CLIENT_ID = 222

let isClockWatched = false

export const computerOperations: BridgeHandlers<'common'> = {
  getDeviceInfo(_nothing, reply) {
    reply({
      pcDeviceName: os.hostname() || 'PC设备',
      pcDeviceId: getDeviceId(),
      clientId: CLIENT_ID,
      pcModelCode: isMac() ? 'Mac' : 'Windows',
    })
  },

  /** Only the first page that asks is notified, for the rest of the run. */
  systemTimeChange(_nothing, reply) {
    if (isClockWatched) return
    isClockWatched = true
    onClockChange(reply)
  },

  async askForMediaAccess(_nothing, reply, sender) {
    reply((await windowOf(sender)?.page.askForMicrophone()) ?? false)
  },

  openBrowser({ url }) {
    // Without the query: that of the account centre holds a token.
    __log.info(`[openBrowser]:${AES.Encrypt(url.split('?')[0]!)}`)
    ToolsManager.getInstance().openBrower({ url })
  },

  async triggerRecallOfficeSoft({ filePath }, reply) {
    if (!filePath) return reply({ msg: '请检查文件路径是否正确' })
    try {
      await recallOfficeSoft(filePath)
      __log.info(`>>>>文件已打开:${filePath}`)
      reply({ msg: '打开成功' })
    } catch (err) {
      __log.error(`>>>>文件打开失败:${filePath}`)
      reply({ msg: '文件打开失败', err })
    }
  },

  async openMacAllService(_nothing, reply) {
    // It logs its own failure.
    await RelationServiceManager.getInstance()
      .openMacAllService()
      .catch(() => {})
    reply()
  },
}
