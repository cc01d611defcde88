/** Web build: takes over a login that has ended in the site's frame. The browser's cookies have it now. */
import { useCommonStore } from '@/state/common-store'
import { giveUpChanges, uploadChanges } from '@/state/unsent-changes'

/** Never rejects. What waited for a login that had expired is uploaded. */
export async function takeOverWebLogin() {
  const store = useCommonStore()
  const { openId } = store.userInfo
  await store.GET_USER_DETAIL_INFO().catch(() => {})
  if (!openId || openId === store.userInfo.openId) return uploadChanges()
  // All that the page holds is another account's.
  giveUpChanges()
  location.reload()
}
