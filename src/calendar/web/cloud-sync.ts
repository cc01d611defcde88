/** Web build: `calendarCloudSync` loads the account's calendars and events from the cloud, and sends single changes. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { sleep } from '@/base/common/sleep'
import { useCommonStore } from '@/state/common-store'
import { showToast } from '@/ui-kit/feedback/message'
import { cachedLists } from '../cache/cached-lists'
import { announceChange } from '../calendar-store'
import { baseCalendars, type CloudRecord } from '../common/base-calendars'
import { isBaseDisplayName } from '../common/built-in-calendars'
import { PALETTE } from '../common/colors'
import type { EventRecord, RecordKind } from '../common/records'
import { debouncePushDataToCloud, pullDataToCloud } from './cache-exchange'
import { cloudCopy, confirmed, getAllGuid, getListByGuid, pullAll, pullData, rebuildLists, takeUp } from './cloud-copy'
import { getSyncItem, isKind } from './cloud-records'
import { changesOf, cloudService, handleRes, traceTaskPushData } from './cloud-service'
import type { Changes, CloudReply, Deletion } from './cloud-service'
import { push } from './late-updates'
import { recogniseAdditions } from './sent-additions'

const LOGIN_LOOK_MS = 1000
const POLL_MS = 5000
const RETRY_MS = 5000

/** For requests that nobody waits for. */
const logFailure = (error: unknown) => commonLog(`[calendar][cloudSync] ${errorText(error)}`, 'error')

/** The load at the page's start. It waits for a login. */
async function getSyncAllData() {
  await Promise.all([untilDone(getAllData), untilDone(isOldToNew)])
}

let isTold = false

/** Without the cloud's records the calendar would stay empty, so a failed request is repeated until it succeeds. */
async function untilDone(work: () => Promise<unknown>) {
  for (;;) {
    while (!useCommonStore().userInfo.token) await sleep(LOGIN_LOOK_MS)
    try {
      return await work()
    } catch (error) {
      logFailure(error)
      if (!isTold) showToast('服务器异常，同步失败')
      isTold = true
      await sleep(RETRY_MS)
    }
  }
}

async function getAllData() {
  takeUp(await pullAll())
  const homeless = makeLists()
  cachedLists.isLoaded = true
  // All must have ended before the load is repeated, or a slow one would be sent twice.
  const additions = await Promise.allSettled([...homeless.map(addCalendar), ...setBaseData()])
  const failure = additions.find(({ status }) => status === 'rejected')
  if (failure) throw (failure as PromiseRejectedResult).reason
}

/** Has the service move the account's older data to the present form. */
async function isOldToNew() {
  if (!(await cloudService.isMigrated())) oldToNew().catch(logFailure)
}

const oldToNew = cloudService.migrate

function setData(addsMissingCalendars = true) {
  const homeless = makeLists()
  if (addsMissingCalendars) homeless.forEach((event) => addCalendar(event).catch(logFailure))
}

function makeLists(): EventRecord[] {
  // Otherwise an addition whose reply was lost would show twice.
  if (recogniseAdditions()) debouncePushDataToCloud()
  return rebuildLists()
}

const namesBeingAdded = new Set<string>()

async function addCalendar({ displayName, color }: EventRecord) {
  if (!displayName || isBaseDisplayName(displayName) || namesBeingAdded.has(displayName)) return
  namesBeingAdded.add(displayName)
  const colorIndex = PALETTE.find((entry) => entry.color === Number(color))?.colorIndex.toString()
  try {
    await addData(getSyncItem({ displayName, color, colorIndex }, false, 'add'))
  } catch (error) {
    namesBeingAdded.delete(displayName)
    throw error
  }
}

/** Sends the default calendars that the cloud lacks. */
function setBaseData() {
  const known = new Set(cloudCopy.allList.map(({ contentHash }) => contentHash))
  return baseCalendars
    .filter(({ contentHash }) => !known.has(contentHash))
    .map((calendar) => pushData({ addList: [calendar] }))
}

/** Leaves the mark alone, so that the next pull misses nothing. */
async function pushData(lists: Partial<Changes>, eventCount = 0) {
  const sent = changesOf(lists)
  const result = handleRes(await push(sent))
  traceTaskPushData(eventCount)
  if (result.success) updateLocal(sent, result.data!)
  return result
}

function updateLocal(sent: Changes, reply: CloudReply) {
  takeUp(confirmed(sent, reply))
  setData(false)
}

const addData = (item: CloudRecord) => pushData({ addList: [item] }, isKind('event')(item) ? 1 : 0)

function updateData(items: CloudRecord | CloudRecord[]) {
  announceChange()
  const updateList = [items].flat()
  return pushData({ updateList }, updateList.filter(isKind('event')).length)
}

/** The kind "calendar" says that one of the list is no event. */
const deleteData = (deleteList: Deletion[], kind: RecordKind) =>
  pushData({ deleteList }, deleteList.length - (kind === 'calendar' ? 1 : 0))

/** Pulls the changes since the mark and makes the lists anew. */
async function setAllDataSync() {
  if (!cloudCopy.pulledVersion) return
  takeUp(changesOf((await pullData()).data?.dataList))
  setData(false)
}

let timer: ReturnType<typeof setInterval> | undefined

/** For the calendar's views: from now on changes made elsewhere are pulled, and failed pushes tried again. */
function init() {
  if (isWeb) startInterval()
}

function startInterval() {
  clearInterval(timer)
  pullDataToCloud().catch(logFailure)
  timer = setInterval(() => {
    pullDataToCloud().catch(logFailure)
    debouncePushDataToCloud()
  }, POLL_MS)
}

export const calendarCloudSync = Object.assign(cloudCopy, {
  init,
  getSyncAllData,
  getAllData,
  getAllGuid,
  getListByGuid,
  setData,
  setBaseData,
  addData,
  updateData,
  deleteData,
  pushData,
  pullData,
  setAllDataSync,
  isOldToNew,
  oldToNew,
})
