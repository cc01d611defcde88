/** Sends APK files to a phone, one after the other, through the main process. The phone installs what it gets. */
import { useTimeoutFn } from '@vueuse/core'
import { ref } from 'vue'
import { FILE_MESSAGE_ENUM as FILE } from '@/base/common/app-channels'
import { useChannel } from '@/base/listeners'
import { send } from '@/platform/channels'

export enum UpdateStatus {
  NOTICE = 'updateNotice',
  UPDATING = 'updating',
  SUCCESS = 'updateSuccess',
  FAILED = 'updateFailed',
}

export interface Apk {
  path: string
  /** In bytes. */
  size: number
  name: string
}

const uploadSavePath = '/storage/emulated/0/Download/'
/** The full bar is shown for this long. */
const SUCCESS_AFTER_MS = 1000

const sizeOf = (files: Apk[]) => files.reduce((sum, { size }) => sum + size, 0)

export function useApkUpload() {
  const updateStatus = ref(UpdateStatus.NOTICE)
  /** In whole percent. */
  const progressCount = ref(0)
  let running: { files: Apk[]; baseUrl: string; index: number } | undefined

  const success = useTimeoutFn(() => (updateStatus.value = UpdateStatus.SUCCESS), SUCCESS_AFTER_MS, {
    immediate: false,
  })

  function start(files: Apk[], baseUrl: string) {
    progressCount.value = 0
    updateStatus.value = UpdateStatus.UPDATING
    upload(files, baseUrl, 0)
  }

  function upload(files: Apk[], baseUrl: string, index: number) {
    running = { files, baseUrl, index }
    const { name, path } = files[index]!
    // The phone takes the values as they are, without percent-encoding.
    const query = `apk_name=${name}&apk_path=${uploadSavePath}&apk_count=${files.length}&apk_index=${index}`
    send(FILE.UPDATE_FILE_GET_PROGRESS, `${baseUrl}/upload/install-apk?${query}`, path)
  }

  useChannel(FILE.UPDATE_FILE_PROGRESS, ({ bytesReceived }) => {
    if (!running) return
    const { files, index } = running
    const sent = sizeOf(files.slice(0, index)) + bytesReceived
    // Only the phone's last answer fills the bar.
    progressCount.value = Math.min(Math.round((100 * sent) / sizeOf(files)), 99)
  })

  useChannel(FILE.UPDATE_FILE_SUCCESS, () => {
    if (!running) return
    const { files, baseUrl, index } = running
    if (index + 1 < files.length) return upload(files, baseUrl, index + 1)
    running = undefined
    progressCount.value = 100
    success.start()
  })

  function fail() {
    if (running) updateStatus.value = UpdateStatus.FAILED
    running = undefined
  }
  useChannel(FILE.UPDATE_FILE_ERROR, fail)
  useChannel(FILE.UPDATE_FILE_ABORT_SUCCESS, fail)

  return { updateStatus, progressCount, start, abort: () => send(FILE.UPDATE_FILE_ABORT) }
}
