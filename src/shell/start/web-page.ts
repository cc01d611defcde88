/** What only the web build's page does at its start. */
import { setISMainWindowStatus } from '@/base/page'
import { useCommonStore } from '@/state/common-store'

export function startWebPage() {
  setISMainWindowStatus()
  window.addEventListener('storage', followOtherPages)
}

/** Other pages of the site share their upload progress through the browser's storage. */
function followOtherPages({ key, newValue }: StorageEvent) {
  if (key === 'uploadPercent') useCommonStore().setUploadPercent(JSON.parse(newValue ?? '[]'))
  if (key === 'progressVisible') useCommonStore().setProgressVisible(newValue !== 'false')
}
