/** Bridge methods with which the notification windows' pages keep received files. */
import { copyFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { safeFileName } from '@/base/main/file-name'
import { completeFile } from '@/platform/main/temporary-paths'
import { chooseFiles } from '@/platform/main/dialogs'
import { makeFolder, remove, stat } from '@/platform/main/files/disk'
import type { BridgeHandlers } from '@/base/main/bridge'

export const notificationOperations: BridgeHandlers<'notification'> = {
  async makeDir({ pathArr }, reply) {
    __log.info(`notification directory path:${pathArr}`)
    try {
      for (const path of pathArr) await makeFolder(path)
      reply({ code: 1 })
    } catch (error) {
      __log.error('makeDir error', (error as Error).message)
    }
  },

  async writeFile({ originPath, base64 }, reply) {
    try {
      await makeFolder(dirname(originPath))
      await completeFile(originPath, (file) => writeFile(file, base64, 'base64'))
      __log.info('notification write file ok')
      reply({ message: 'ok' })
    } catch (error) {
      __log.error(`notification write file err：${error}`)
      reply({ message: 'err' })
    }
  },

  async existsFile({ originPath }, reply) {
    reply({ isExist: await exists(originPath) })
  },

  /** Moves a received file into a folder that the user picks. If the user cancels, the file is discarded. */
  async saveFile({ fileName, originPath }, reply) {
    try {
      const [folder] =
        (await chooseFiles({ title: '请选择存储文件夹', buttonLabel: '保存', property: 'openDirectory' })) ?? []
      if (folder) {
        // Unlike the service's copy, this fails when the chosen folder has vanished.
        await completeFile(await freePath(folder, fileName), (file) => copyFile(originPath, file))
        reply({ message: 'ok' })
      }
      await remove(originPath)
    } catch (error) {
      __log.error(`[Notification][bridge] saveData save images error: [${error}]`)
    }
  },
}

const exists = (path: string) => stat(path).then(Boolean, () => false)

/** The name comes from the sender of the file. */
async function freePath(folder: string, fileName: string): Promise<string> {
  const path = join(folder, safeFileName(fileName))
  return (await exists(path)) ? join(folder, safeFileName(Date.now() + safeFileName(fileName))) : path
}
