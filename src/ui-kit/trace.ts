/** How the kit reports what the user did in the album's views: with the function that the page's entry hands in. */
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'

export interface TraceEvent {
  eventId: string
  params: Record<string, unknown>
}

export type TraceTask = (event: TraceEvent) => void

let traceTask: TraceTask = () => {}

export function useTraceTask(other: TraceTask) {
  traceTask = other
}

/** Reports the event under the number that it has in this build. */
export function trace(desktopEventId: string, webEventId: string, params: TraceEvent['params']) {
  traceTask({ eventId: isWeb ? webEventId : desktopEventId, params })
}

/** Reports the event with the album view that is open. Without one there is nothing to report. */
export function traceAlbumView(desktopEventId: string, webEventId: string) {
  const model = Storage.getItem<{ albumView?: string }>('albumView')?.albumView
  if (model) trace(desktopEventId, webEventId, { model })
}
