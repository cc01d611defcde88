/** How the kit reports what the user did in the album's views. */
import { traceTask } from '@/analytics/entry-points'
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'

/** Reports the event under the number that it has in this build. */
export function trace(desktopEventId: string, webEventId: string, params: Record<string, unknown>) {
  traceTask({ eventId: isWeb ? webEventId : desktopEventId, params })
}

/** Reports the event with the album view that is open. Without one there is nothing to report. */
export function traceAlbumView(desktopEventId: string, webEventId: string) {
  const model = Storage.getItem('albumView')?.albumView
  if (model) trace(desktopEventId, webEventId, { model })
}
