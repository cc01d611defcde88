/**
 * A note that is open on the phone is handed over to the computer: the sync service fetches that one note, and then it
 * is shown. In the other direction the connected devices are told which notes have finished syncing here.
 */
import { sendTask } from '@/analytics/entry-points'
import { NOTE_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events/note'
import { errorText } from '@/base/common/error-text'
import { isJSON } from '@/base/common/json'
import { commonLog } from '@/base/common/log'
import { guid as newGuid } from '@/base/common/random-words'
import { ResCodeEnum, SyncModuleEnum } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { checkDialogExist } from '@/base/page'
import { shownRoute } from '@/base/shown-route'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { DeviceType } from '@/protocol/common/vocabulary'
import { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { triggerNotice } from '@/sync/sync-listener'
import { SyncPollingManager } from '@/sync/sync-polling'
import { ENCRYPTED } from '../common/records'
import { ENCRYPTED_NOTES, NOTES_ROUTE, PSEUDO_NOTEBOOKS } from '../constants'
import type { NoteLocation } from '../events'
import { without } from '../list-helpers'
import { hidesEncryptedNotes } from '../store/note-getters'
import { vireZuzaDebouceInstance } from './change-merger'
import { onNoteCommand } from './sync-flags'

const REPORT_BATCH_MS = 1000
/** The `status` of a fetch that has changed the note's rows. */
const ROWS_CHANGED = 1

export interface RelayRecord {
  guid: string
  title: string
  notebookGuid: string
  notebookName: string
  encryptType: number
  /** The note is shown there if this is a pseudo notebook. */
  currentNotebook?: string
  deviceType?: string
}

class NoteRelay {
  /** The notes whose fetch was asked for, and those of them that have come. */
  toJumps: RelayRecord[] = []
  canJumps: RelayRecord[] = []
  /** The one jump that waits for its note, for however long. */
  isJumping?: RelayRecord
  /** The note that was last jumped to. */
  relayGuid?: string
  deviceType?: string
  /** The notes that wait to be reported to the devices. */
  guids: string[] = []
  isSendingMessage = false

  constructor() {
    onNoteCommand('NOTE_RELAY_SYNC', ({ exdata }) => this.fetched(exdata))
  }

  prepareJump(record: RelayRecord) {
    const { guid, title, notebookGuid, notebookName, encryptType } = record
    this.deviceType = record.deviceType
    commonLog(`笔记接力:通知同步进程${guid}`)
    void triggerNotice({
      moduleId: SyncModuleEnum.SYNC_MODULE_NOTE,
      cmd: 'NOTE_SYNC_SINGLE',
      exdata: JSON.stringify({ guid, title, notebookGuid, notebookName, encryptType }),
      recordIdTable: [],
      resMsg: '',
      taskId: 0,
      resCode: ResCodeEnum.RES_NORMAL,
    })
    if (!this.isJumping) Object.assign(this, { toJumps: [], canJumps: [] })
    this.toJumps.push(record)
  }

  /** A jump that finds a dialog open is dropped. */
  jumpToNote(record: RelayRecord) {
    if (checkDialogExist()) return
    const { guid } = record
    const isHidden = record.encryptType === ENCRYPTED && hidesEncryptedNotes()
    const target = { ...record, notebookGuid: isHidden ? ENCRYPTED_NOTES : record.notebookGuid }
    if (!this.canJumps.some((fetched) => fetched.guid === guid)) {
      this.isJumping = target
      return
    }
    this.relayGuid = guid
    showNote(target)
    this.isJumping = undefined
    this.toJumps = without(this.toJumps, [guid])
    this.canJumps = without(this.canJumps, [guid])
  }

  syncCompleteHandler(guids: string[]) {
    const fetched = this.toJumps.find(({ guid }) => guids.includes(guid))
    if (fetched) this.canJumps.push(fetched)
    if (this.isJumping) this.jumpToNote(this.isJumping)
  }

  noteStatusChangeHandler(guids: string[]) {
    this.guids.push(...guids)
    if (this.isSendingMessage) return
    this.isSendingMessage = true
    setTimeout(() => this.report().catch((error) => commonLog(errorText(error), 'error')), REPORT_BATCH_MS)
  }

  sendMessage(body: { guids: string[]; requestCode: string }) {
    for (const device of MobileDeviceManager.getAllDevices()) {
      const messageId = newGuid()
      const text = JSON.stringify({ ...body, messageId })
      device.sendMessage(MESSAGE_EVENT_TYPE.NOTE_SYNC_COMPLETE + text)
      const params = {
        message_id: messageId,
        message_content: text,
        type: device.device.deviceType === DeviceType.PAD ? 2 : 1,
      }
      sendTask({ eventId: NOTE_DATA_ANALYTICS_SINGLE_EVENT.PC_RELAY_SEND_MESSAGE, params })
    }
  }

  /** The service sends {guid, status}, or the bare guid. */
  private fetched(exdata: string) {
    const { guid, status } = isJSON(exdata) ? JSON.parse(exdata) : { guid: exdata, status: ROWS_CHANGED }
    commonLog(`笔记接力:收到接力同步完成的消息${guid}`)
    this.syncCompleteHandler([guid])
    if (status === ROWS_CHANGED) vireZuzaDebouceInstance.readAgain(guid)
  }

  private async report() {
    const { guids } = this
    Object.assign(this, { guids: [], isSendingMessage: false })
    this.sendMessage({ guids, requestCode: 'NOTE_SYNC_COMPLETE' })
    const { refreshVireZuzaStatus } = await import('../services/fetch-notes')
    await refreshVireZuzaStatus(guids)
  }
}

function showNote({ guid, title, notebookGuid, notebookName, encryptType, currentNotebook = '' }: RelayRecord) {
  const location: NoteLocation = {
    guid,
    title,
    notebookGuid: PSEUDO_NOTEBOOKS.includes(currentNotebook) ? currentNotebook : notebookGuid,
    notebookName,
    encryptType: String(encryptType),
    action: 'locate-note',
  }
  if (shownRoute.name === NOTES_ROUTE) return eventBus.emit('locate-note', location)
  eventBus.emit('go-to-route', { name: NOTES_ROUTE, params: location })
  SyncPollingManager.getInstance().restorePollingRate()
}

export const noteNearFieldRelayInstance = new NoteRelay()
