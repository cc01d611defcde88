/** The few events about connections and mirroring that are really reported, while the analytics switch is on. */
import { Storage } from '@/base/common/storage'
import type { AnalyticsEvent } from './entry-points'

let deliver: (event: Required<AnalyticsEvent>) => void = () => {}

/** The analytics client takes the events from then on. */
export function useAnalyticsClient(send: typeof deliver) {
  deliver = send
}

export function sendGameTask({ eventId, params }: AnalyticsEvent) {
  if (Number(Storage.getItem('reportGameSwitch')) !== 1) return
  const sys_version = Storage.getItem('systemVersion')
  deliver({ eventId, params: { ...params, sys_version, esc_type: 1 } })
}
