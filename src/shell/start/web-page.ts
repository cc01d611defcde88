/** What only the web build's page does at its start. */
import { disableContextMenu, disableZoom, setISMainWindowStatus } from '@/base/page'
import { useCommonStore } from '@/state/common-store'

export function startWebPage() {
  setISMainWindowStatus()
  // In a window of the program the shell sees to both.
  disableZoom()
  disableContextMenu()
  window.addEventListener('storage', followOtherPages)
}

/**
 * Other pages of the site share their upload progress through the browser's storage. It isn't stored again here, or two
 * pages would send old values back and forth without end.
 */
function followOtherPages({ key, newValue }: StorageEvent) {
  if (key === 'uploadPercent') useCommonStore().SET_DATA({ key, value: JSON.parse(newValue ?? '[]') })
  if (key === 'progressVisible') useCommonStore().SET_DATA({ key, value: newValue !== 'false' })
}
