/** Answers the main window's page, which sends the logs to the feedback service (`state/log-upload.ts`). */
import { LOG_MESSAGE_ENUM } from '@/base/common/app-channels'
import type { PackedLogs } from '@/base/common/app-messages'
import { Storage } from '@/base/common/storage'
import { on } from '@/platform/main/channels'
import { windowOf } from '../globals'

/** Packing is rare: its code is loaded when it is needed. */
const loadArchive = () => import('./log-archive')

export function answerLogRequests() {
  on(LOG_MESSAGE_ENUM.PACK_LOG_FILES, async (sender, timeStamp) => {
    const { errCode, archive } = await packLogs(String(timeStamp))
    const zipBuffer = `packed logs ${timeStamp}`
    if (archive) await windowOf(sender)?.page.giveFile(zipBuffer, archive)
    sender.send(LOG_MESSAGE_ENUM.PACK_LOG_FILES_REPLY, { errCode, zipBuffer })
  })
  on(LOG_MESSAGE_ENUM.REMOVE_LOG_FILES, async (_sender, timeStamp, errCode) => {
    const { removeLogZip } = await loadArchive()
    await removeLogZip(timeStamp, errCode)
  })
}

/** Only the latest failed upload is retried, so the archives of earlier ones are removed. */
export async function removeForgottenLogs() {
  const isOwed = Storage.getItem('isReUploadLog') === true
  const { removeLogsBut } = await loadArchive()
  await removeLogsBut(isOwed ? Storage.getItem('logTimeStamp') : undefined)
}

async function packLogs(timeStamp: string): Promise<{ errCode: PackedLogs['errCode']; archive?: string }> {
  const { getLogZip, getTxtFileZip, removeLogZip } = await loadArchive()
  try {
    return { errCode: 0, archive: await getLogZip(timeStamp) }
  } catch (error) {
    __log.error('getLogZip打包日志失败:', error)
  }
  try {
    return { errCode: 1, archive: await getTxtFileZip(timeStamp) }
  } catch (error) {
    __log.error('getTxtFileZip打包txt文件失败:', error)
    // Remove the partial files, which would only take up a full disk.
    await removeLogZip(timeStamp, 0).catch((failure) => __log.error('removeLogZip:', failure))
    return { errCode: 2 }
  }
}
