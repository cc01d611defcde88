/** The few events about connections and mirroring that are really reported, while the analytics switch is on. */
import { Storage } from '@/base/common/storage'
import { analyticsClient } from './client'
import type { AnalyticsEvent } from './entry-points'

export function sendGameTask({ eventId, params }: AnalyticsEvent) {
  if (!isAnalyticsOn()) return
  const sys_version = Storage.getItem('systemVersion')
  analyticsClient?.send({ eventId, params: { ...params, sys_version, esc_type: 1 } })
}

/** The switch is stored as a number or as a string. */
export const isAnalyticsOn = () => Number(Storage.getItem('reportGameSwitch')) === 1
