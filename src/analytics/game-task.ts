/**
 * The few events about connections and mirroring that are really reported, while the analytics switch is on. The
 * client isn't even loaded before the switch has been on.
 */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import type { AnalyticsEvent } from './entry-points'

type Tasks = typeof import('./tasks')

let loading: Promise<Tasks> | undefined

/** The switch is stored as a number or as a string. */
export const isAnalyticsOn = () => Number(Storage.getItem('reportGameSwitch')) === 1

/** Sets up this window's client. While the switch is off, that is left to the first event after it is turned on. */
export function initTask() {
  if (isAnalyticsOn()) withTasks(() => {})
}

export function sendGameTask({ eventId, params }: AnalyticsEvent) {
  if (!isAnalyticsOn()) return
  const event = { eventId, params: { ...params } }
  withTasks((tasks) => tasks.sendGameEvent(event))
}

/** Runs the work once the client is loaded and set up. Tasks run in call order. */
export function withTasks(work: (tasks: Tasks) => void) {
  loading ??= import('./tasks').then((tasks) => {
    tasks.setUpClient(isAnalyticsOn)
    return tasks
  })
  loading.then(work).catch((error: unknown) => commonLog(`An analytics task failed: ${errorText(error)}`, 'error'))
}
