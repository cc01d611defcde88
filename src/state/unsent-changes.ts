/**
 * Web build: the page has the only copy of a change until it is uploaded. Each feature that holds such changes registers
 * here, so that the browser asks before it closes the page, and a logout or an expired login costs none of them.
 */
import { isWeb } from '@/base/common/build'

export interface ChangeHolder {
  hasUnsent(): boolean
  /** Never rejects: what fails stays unsent. */
  upload?(): Promise<unknown>
  /** Ends what the user has under way, such as a recording, so that it can be uploaded too. */
  finish?(): Promise<unknown>
}

const holders = new Set<ChangeHolder>()
let isGivenUp = false

/** Returns a function that ends the registration. */
export function registerChanges(holder: ChangeHolder) {
  holders.add(holder)
  return () => void holders.delete(holder)
}

// All are asked, the last one first: the editor then passes its last keys on to the notes.
export const hasUnsentChanges = () =>
  !isGivenUp && [...holders].toReversed().filter((holder) => holder.hasUnsent()).length > 0

/** Resolves with false when some could not be uploaded. */
export async function uploadChanges(): Promise<boolean> {
  if (!hasUnsentChanges()) return true
  await Promise.all([...holders].map((holder) => holder.finish?.()))
  await Promise.all([...holders].map((holder) => holder.upload?.()))
  return !hasUnsentChanges()
}

/** For a logout: then the page can't upload them any more, and gives way to the web site. */
export function giveUpChanges(isFinal = true) {
  isGivenUp = isFinal
}

if (isWeb) {
  addEventListener('beforeunload', (event) => {
    if (!hasUnsentChanges()) return
    for (const holder of holders) void holder.upload?.()
    event.preventDefault()
  })
}
