/** What the outcome of a request to a server changes in the page's state. The page's start calls `listenToServers`. */
import { isWeb } from '@/base/common/build'
import { isLogin } from '@/base/common/user'
import { eventBus } from '@/base/event-bus'
import { CommonMsgTips } from '@/base/topics'
import { useCommonStore } from './common-store'
import { hasUnsentChanges } from './unsent-changes'

/** Maps a part of a failure's message to the network status that the feedback page shows. */
const FAILURES: [part: string, status: number][] = [
  ['Network Error', 1],
  ['timeout', 2],
  ['code 504', 3],
  ['code 500', 4],
  ['', 0],
]
const NO_TEXT = 5

export function setFbNetStatus(outcome: string) {
  const status = outcome ? FAILURES.find(([part]) => outcome.includes(part))![1] : NO_TEXT
  useCommonStore().SET_FB_NET_STATUS(status)
}

/** Web build: with changes that aren't uploaded yet the page stays, and the user is asked to sign in again. */
function keepsPage(): boolean {
  const isKept = hasUnsentChanges()
  if (isKept) CommonMsgTips.showTokenExpireTips()
  return isKept
}

export function listenToServers() {
  eventBus.on('server-ended-login', () => {
    // The desktop's online check goes on after a logout, and is refused every time.
    if (isWeb ? !keepsPage() : isLogin()) void useCommonStore().LOG_OUT()
  })
  eventBus.on('server-refused-web-user', () => keepsPage() || useCommonStore().WEB_CLEAR_USER())
  eventBus.on('server-request-ended', setFbNetStatus)
}
