/** Bridge methods with which the notification windows' pages keep received files. */
import { constants, existsSync } from 'node:fs'
import { copyFile, mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { completeFile, safeFileName } from '@/base/main/complete-file'
import { chooseFiles } from '@/platform/main/dialogs'
import type { BridgeHandlers } from '@/base/main/bridge'

export const notificationOperations: BridgeHandlers<'notification'> = {
  async makeDir({ pathArr }, reply) {
    __log.info(`notification directory path:${pathArr}`)
    try {
      for (const path of pathArr) await mkdir(path, { recursive: true })
      reply({ code: 1 })
    } catch (error) {
      __log.error('makeDir error', (error as Error).message)
    }
  },

  async writeFile({ originPath, base64 }, reply) {
    try {
      await mkdir(dirname(originPath), { recursive: true })
      await completeFile(originPath, (file) => writeFile(file, base64, 'base64'))
      __log.info('notification write file ok')
      reply({ message: 'ok' })
    } catch (error) {
      __log.error(`notification write file err：${error}`)
      reply({ message: 'err' })
    }
  },

  existsFile({ originPath }, reply) {
    reply({ isExist: existsSync(originPath) })
  },

  /** Moves a received file into a folder that the user picks. If the user cancels, the file is discarded. */
  async saveFile({ fileName, originPath }, reply) {
    try {
      const [folder] =
        (await chooseFiles({ title: '请选择存储文件夹', buttonLabel: '保存', property: 'openDirectory' })) ?? []
      if (folder) {
        await completeFile(freePath(folder, fileName), (file) => copyFile(originPath, file, constants.COPYFILE_FICLONE))
        reply({ message: 'ok' })
      }
      await rm(originPath)
    } catch (error) {
      __log.error(`[Notification][bridge] saveData save images error: [${error}]`)
    }
  },
}

/** The name comes from the sender of the file. */
function freePath(folder: string, fileName: string): string {
  const path = join(folder, safeFileName(fileName))
  return existsSync(path) ? join(folder, safeFileName(Date.now() + safeFileName(fileName))) : path
}
