import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { cancelDownload } from '@/data/files/folder-download'
import { CONNECT_STATE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import DownloadProgress from './DownloadProgress.vue'

vi.mock('@/data/files/folder-download')

test('shows a download, and cancels it when its device goes', async () => {
  const root = document.createElement('div')
  createApp(DownloadProgress)
    .component('v-message-box', ({ progress }: { progress: { value: number } }) => h('p', progress.value))
    .mount(root)
  const download = { dirPath: 'pictures', fileList: ['a'] }
  useCommonStore().SET_UI_CONNECTION_STATE(CONNECT_STATE.SUCCESS)
  eventBus.emit(EVENT_BUS_ENUM.FILE_DOWNLOAD_START, download)
  eventBus.emit(EVENT_BUS_ENUM.FILE_DOWNLOAD_PROGRESS, 40)
  await nextTick()
  expect(root.textContent).toBe('40')

  useCommonStore().SET_UI_CONNECTION_STATE(CONNECT_STATE.UNCONNECT)
  await vi.waitFor(() => expect(cancelDownload).toHaveBeenCalledWith(download))
  expect(root.textContent).toBe('')
})
