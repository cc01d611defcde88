/** What only the web build's page does at its start. */
import { setISMainWindowStatus } from '@/base/page'
import { useCommonStore } from '@/state/common-store'

export function startWebPage() {
  setISMainWindowStatus()
  window.addEventListener('storage', followOtherPages)
}

/** Other pages of the site tell through the browser's storage how far a file has come. */
function followOtherPages({ key, newValue }: StorageEvent) {
  if (key === 'uploadPercent') useCommonStore().setUploadPercent(JSON.parse(newValue ?? '[]'))
  if (key === 'progressVisible') useCommonStore().setProgressVisible(newValue !== 'false')
}
