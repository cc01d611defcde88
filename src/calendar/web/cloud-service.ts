/** Web build: the requests of the cloud calendar service, which the page's own server passes on. */
import { traceTask } from '@/analytics/entry-points'
import { CALENDAR_DATA_ANALYTICS_TRACE_EVENT } from '@/analytics/events/calendar'
import { ApiHttpClient } from '@/data/api-http-client'
import { useCommonStore } from '@/state/common-store'
import type { CloudRecord } from '../common/base-calendars'
import type { RecordId } from '../common/records'

export type Deletion = Partial<Pick<CloudRecord, 'guid' | 'cloudVersion' | 'localId'>>

export interface Changes {
  addList: CloudRecord[]
  updateList: CloudRecord[]
  deleteList: Deletion[]
}

export interface CloudReply {
  /** The mark: the service's version of the account's data. */
  cloudMaxVersion?: number
  dataList?: Partial<Changes>
}

let client: ApiHttpClient | undefined

/** Resolves with undefined when the login has run out. */
function post<T = CloudReply>(path: string, body: object): Promise<T | undefined> {
  client ??= new ApiHttpClient('/')
  const { openId: openid, token } = useCommonStore().userInfo
  return client.post(`/calendar-api/suite/${path}`, { openid, token, ...body })
}

export const cloudService = {
  pullMapping: () => post('web/calendar/pullmapping', { cloudMaxVersion: 0 }),
  pullBatch: (ids: RecordId[]) => post('web/calendar/batch/pulldata', { ids }),
  pull: (cloudMaxVersion?: number) => post('web/calendar/pulldata', { cloudMaxVersion }),
  push: (cloudMaxVersion: number | undefined, dataList: Changes) =>
    post('web/calendar/pushdata', { cloudMaxVersion, dataList }),
  isMigrated: () => post<boolean>('calendar/migrated', { from: 'WEB' }),
  migrate: () => post<void>('calendar/oldtonew', { from: 'WEB' }),
}

/** A list that is missing counts as empty. */
export const changesOf = (lists?: Partial<Changes>): Changes => ({
  addList: lists?.addList ?? [],
  updateList: lists?.updateList ?? [],
  deleteList: lists?.deleteList ?? [],
})

export const allOf = ({ addList, updateList, deleteList }: Changes): Deletion[] => [
  ...addList,
  ...updateList,
  ...deleteList,
]

export const handleRes = (reply?: CloudReply) => ({
  data: reply,
  message: '成功',
  success: Boolean(reply?.cloudMaxVersion),
})

const tracer = (eventId: string) => (num: number) => {
  if (num > 0) traceTask({ eventId, params: { num } })
}
export const traceTaskPushData = tracer(CALENDAR_DATA_ANALYTICS_TRACE_EVENT.WEB_CALENDAR_PUSHDATA)
export const traceTaskPullData = tracer(CALENDAR_DATA_ANALYTICS_TRACE_EVENT.WEB_CALENDAR_PULLDATA)
