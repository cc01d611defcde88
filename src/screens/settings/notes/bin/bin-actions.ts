/** What the recycle bin does to notes and documents: recover them, or delete them for good. */
import dayjs from 'dayjs'
import { NOTE_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events/note'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { answered } from '@/notes/api/client'
import { documentApi } from '@/notes/api/document-api'
import { noteApi } from '@/notes/api/note-api'
import { syncApi } from '@/notes/api/sync-api'
import type { DocumentRecord } from '@/notes/common/documents'
import { SyncType } from '@/notes/common/records'
import { isLive } from '@/notes/documents/document-cache'
import { documentFacade } from '@/notes/documents/facade'
import { renameEntry } from '@/notes/documents/rename'
import { byGuid } from '@/notes/list-helpers'
import { calendarBatchCreate } from '@/notes/sync/reminders'
import { $message } from '@/ui-kit/feedback/message'
import { trace } from '@/ui-kit/trace'

/** Of a name before its time stamp, in the units of `getBLen`. */
const LONGEST_BASE = 133
const MENU_BUTTONS = { recover: '1', delete: '2' }

const { storage, utils, event } = documentFacade

/** How the usage reports name a tab. */
export const reportedType = (type: SyncType) => (type === SyncType.Note ? '1' : '2')

export function reportMenuChoice(type: SyncType, choice: keyof typeof MENU_BUTTONS, rowCount: number) {
  const params = { type: reportedType(type), btn_name: MENU_BUTTONS[choice], del_num: rowCount > 1 ? 2 : 1 }
  trace(EVENT.PC_RECOVER_RIGHT_LIST_EDIT_CLICK, EVENT.WEB_RECOVER_RIGHT_LIST_EDIT_CLICK, params)
}

const updateCountOf = async (type: SyncType) =>
  isWeb ? (await answered(syncApi.getSyncState({ type }))).updateCount : 0

/**
 * Resolves once documents whose names are taken have new ones, and rejects when they can't get them. The recovery goes
 * on in the background: `outcome` tells whether it worked.
 */
export async function doRecoveryService(type: SyncType, guids: string[], documents: DocumentRecord[] = []) {
  if (type === SyncType.Doc) await renameColliding(documents)
  const outcome = recover(type, guids).then(
    () => true,
    (error: unknown) => {
      commonLog(`The recycle bin could not recover: ${errorText(error)}`, 'error')
      $message.warning('操作失败')
      return false
    },
  )
  return { outcome }
}

async function renameColliding(documents: DocumentRecord[]) {
  // Nothing keeps the storage up to date while the documents screen is closed.
  if (!(await storage.reset())) throw new Error('The names in use could not be read')
  const namesakes = Map.groupBy(documents, ({ name }) => name)
  const now = dayjs()
  const syncUp = documents.flatMap((document) => {
    const { name, mime } = document
    const others = namesakes.get(name)!
    if (others.length === 1 && !storage.selectFileName(name).some(isLive)) return []
    const base = utils.subBLen(utils.replaceExt(mime, name), LONGEST_BASE)
    const counter = others.length > 1 ? others.indexOf(document) + 1 : ''
    const stamped = `${base}(${now.format('YYYYMMDD-HHmmss')})${counter}.${mime}`
    return renameEntry({ ...document, name: stamped, updateTime: now.valueOf() })
  })
  if (!syncUp.length) return
  const lastUpdateCount = await updateCountOf(SyncType.Doc)
  const receipts = await answered(documentApi.updateDoc({ lastUpdateCount, syncUp }))

  // Should the recovery fail, the rows come back as they are stored now.
  const [rows, entries] = [byGuid(documents), byGuid(syncUp)]
  for (const { guid, domainAddr } of receipts) {
    Object.assign(rows.get(guid) ?? {}, entries.get(guid), domainAddr && { domainAddr })
  }
}

async function recover(type: SyncType, guids: string[]) {
  reportMenuChoice(type, 'recover', guids.length)
  const isDoc = type === SyncType.Doc
  const lists = { notes: isDoc ? [] : guids, documents: isDoc ? guids : [] }
  await answered(noteApi.recoverNote({ type, lastUpdateCount: await updateCountOf(type), ...lists }))
  if (isDoc) return eventBus.emit(event.recover_confirm, { delete: { documents: [] }, documents: guids })
  if (!isWeb) await calendarBatchCreate((await noteApi.findNotes(guids).catch(() => [])) ?? [], 'note')
  eventBus.emit(EVENT_BUS_ENUM.NOTES_RELOAD)
}

/** Deletes for good, and resolves with whether that worked. */
export async function fetchDelete(type: SyncType, guids: string[]): Promise<boolean> {
  try {
    const request = { lastUpdateCount: await updateCountOf(type), delete: guids, remove: [] }
    if (type === SyncType.Note) await answered(noteApi.deleteNote(request))
    else await answered(documentApi.expungeDoc({ ...request, updateTime: Date.now() }))
    return true
  } catch (error) {
    commonLog(`回收站--删除失败-${type}${errorText(error)}`)
    return false
  }
}
