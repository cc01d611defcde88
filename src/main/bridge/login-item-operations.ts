/** Bridge methods that let programs start when the user logs in: this one, and others of the suite. */
import { basename, join } from 'node:path'
import type { LoginItemRequest } from '@/base/common/service-bridge'
import { appPaths } from '@/platform/main/app-paths'
import { startProgram } from '@/platform/main/commands'
import { isLoginItem, setLoginItem } from '@/platform/main/login-items'
import type { BridgeHandlers } from '@/base/main/bridge'

const OWN_NAME = 'Tolvane'

async function setLoginItemSettings(settings: { openAtLogin: boolean | number }) {
  __log.info(`[程序自启动参数]:${JSON.stringify(settings)}`)
  const isOn = Boolean(settings.openAtLogin)
  __log.info(`[程序${basename(appPaths.exePath)}自启动]:${isOn}typeof boolean`)
  await setLoginItem({ name: OWN_NAME, program: appPaths.exePath }, isOn)
}

async function getLoginItemSettings(): Promise<{ openAtLogin: boolean }> {
  return { openAtLogin: await isLoginItem(OWN_NAME) }
}

/** With `isSyncSwitch` the other program is also started or ended now. */
async function setLoginOtherSettings({ openAtLogin, name, path, isSyncSwitch }: LoginItemRequest) {
  const program = join(appPaths.exeDir, path)
  if (isSyncSwitch) {
    const args = [openAtLogin ? 'start' : 'exit']
    startProgram(program, args, { detached: true, stdio: 'ignore' })
      .on('error', (error) => __log.error(`[程序${name}自启动] error:`, error))
      .unref()
  }
  await setLoginItem({ name, program, args: ['start'] }, openAtLogin)
}

/** Replies also after a failure: the caller reads the setting again before showing it. */
async function attempt(change: Promise<void>, reply: () => void) {
  await change.catch((error) => __log.error('[程序自启动] error:', error))
  reply()
}

export const loginItemOperations: BridgeHandlers<'common'> = {
  async setLoginItemSettings(settings, reply) {
    __log.info(`[setLoginItemSettings]:${settings.openAtLogin}`)
    await attempt(setLoginItemSettings(settings), reply)
  },
  async getLoginItemSettings(_nothing, reply) {
    const settings = await getLoginItemSettings()
    __log.info(`[getLoginItemSettings]:${settings.openAtLogin}`)
    reply(settings)
  },
  async setLoginOtherSettings(request, reply) {
    __log.info(`[程序自启动参数]:${JSON.stringify(request)}`)
    __log.info(`[程序${request.name}自启动]`)
    await attempt(setLoginOtherSettings(request), reply)
  },
}

export const macLoginItemOperations: BridgeHandlers<'mac'> = {
  setLoginItemSettings: (settings, reply) => attempt(setLoginItemSettings(settings), reply),
  getLoginItemSettings: async (_nothing, reply) => reply(await getLoginItemSettings()),
}
