/**
 * The cloud-sync switches. One that is turned off is stored at once. One that is turned on waits for the account
 * dialogs, which ask the sync service, and then perhaps the user, about local data.
 */
import { ref, watch } from 'vue'
import { commonLog } from '@/base/common/log'
import { AlbumMsg, CallendarMsg, CommonMsg, NoteMsg, SyncModuleEnum } from '@/base/common/sync-messages'
import { deepCopy } from '@/base/deep-copy'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { CommonMsgTips } from '@/base/topics'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { getConnectStateFn } from '@/state/phone-settings'
import { triggerNotice } from '@/sync/sync-listener'
import { AccountSubscribeEvents, SyncSwitchStatus } from '../../account/vocabulary'

/**
 * Adds two events to the bus's own type by declaration merging. It has no effect at run time, but
 * `emit` accepts their names because of it.
 */
declare module '@/base/event-bus' {
  interface BusEvents {
    closeNoteSpaceTips: () => void
    closeAlbumSpaceTips: () => void
  }
}

/** The wait notice is shown for this long before the service is asked. */
const CHECK_AFTER_MS = 800

const { SYNC_MODULE_NOTE, SYNC_MODULE_CALENDAR, SYNC_MODULE_ALBUM } = SyncModuleEnum

/** The calendar's messages are built from the common module's record. */
const MODULES = {
  note: { moduleId: SYNC_MODULE_NOTE, record: 'noteModuleRenewInfo', commands: NoteMsg, field: 'vireZuzaOn' },
  calendar: {
    moduleId: SYNC_MODULE_CALENDAR,
    record: 'commonModuleRenewInfo',
    commands: CallendarMsg,
    field: 'calendarSyncOn',
  },
  album: { moduleId: SYNC_MODULE_ALBUM, record: 'albumModuleRenewInfo', commands: AlbumMsg, field: 'albumSyncOn' },
} as const

/**
 * The order here is the order of the switches in the list. Each key must also exist in `MODULES`.
 */
const syncSettingList = [
  { key: 'note', name: '澄木笔记' },
  { key: 'calendar', name: '日历' },
  { key: 'album', name: '相册' },
] as const

export interface SyncSwitch {
  key: keyof typeof MODULES
  name: string
  value: boolean
}

const logFailure = (error: unknown) => commonLog(`sync switch error:${failureText(error)}`, 'error')

/**
 * `move` begins a change. Turning off goes straight to `quorSyncChange`; turning on sends a check,
 * and `subscribeOpenSwitch` later finishes or drops it. The album has a confirmation of its own
 * before that check.
 */
export function useSyncSwitches() {
  const store = useCommonStore()
  const syncSwitchList = ref<SyncSwitch[]>([])
  const albumShow = ref(false)
  /** The switch that waits for its answer. A newer one takes its place. */
  let currentSwitchTarget: SyncSwitch | undefined

  // Rebuilds the list from the store, discarding positions not yet stored. Without an account, or
  // as "visitor", all switches show as off, whatever the fields hold. `String` lets both 1 and "1"
  // count as on.
  function showStored() {
    const { appInfo } = store
    const isAccount = Boolean(appInfo.openId) && appInfo.openId !== 'visitor'
    syncSwitchList.value = syncSettingList.map((entry) => ({
      ...entry,
      value: isAccount && String(appInfo[MODULES[entry.key].field]) === '1',
    }))
    commonLog(`update switchlist:${JSON.stringify(syncSwitchList.value)}`)
  }

  // Copies the record so that the message shares no nested object with the store. `moduleId` comes
  // after the spread because the calendar borrows the common module's record and must still go out
  // under its own id.
  function messageFor({ key }: SyncSwitch, cmd: string) {
    const { record, moduleId } = MODULES[key]
    return { ...deepCopy(store[record]), moduleId, cmd }
  }

  function move(entry: SyncSwitch, value: boolean) {
    // The switch moves on screen at once, before anything is stored. `showStored` puts it back if
    // the change is dropped.
    entry.value = value
    if (entry.key === 'album') openAlbumBeforeHandle(entry)
    else openSwitchCheckLocalData(entry)
  }

  function openSwitchCheckLocalData(entry: SyncSwitch) {
    const { key, value } = entry
    // A copy, because `showStored` may replace the rows while the answer is awaited. The copy
    // keeps the value that was asked for.
    currentSwitchTarget = { ...entry }
    if (value) {
      // Built before the wait, so it carries the store's record as it was at the moment of the
      // click.
      const check = messageFor(entry, CommonMsg.CHECK_LOCAL_DATA_SINGLE)
      CommonMsgTips.showOpenSwitchTips()
      setTimeout(() => triggerNotice(check).catch(logFailure), CHECK_AFTER_MS)
    } else debounceQuorSyncChange(entry)
    sendPhoneMessage(entry)
    if (value && key !== 'calendar') eventBus.emit(EVENT_BUS_ENUM.SEND_MESSAGE_LISTEN_SPACE)
    if (!value && key === 'note') eventBus.emit('closeNoteSpaceTips')
  }

  function sendPhoneMessage({ key, value }: SyncSwitch) {
    // For the note switch the wanted value is sent, since the store may not hold it yet. Moving
    // another switch repeats the stored note value.
    const noteSync = key === 'note' ? Number(value) : store.appInfo.vireZuzaOn
    for (const device of MobileDeviceManager.getAllDevices()) getConnectStateFn(device, noteSync)
  }

  function openAlbumBeforeHandle(entry: SyncSwitch) {
    // Turning off needs no confirmation. Turning on stops here until `openAlbumSecondConfirm` or
    // `closeAlbum` is called.
    if (!entry.value) return debounceQuorSyncChange(entry)
    currentSwitchTarget = { ...entry }
    albumShow.value = true
  }

  function openAlbumSecondConfirm() {
    albumShow.value = false
    if (currentSwitchTarget) openSwitchCheckLocalData(currentSwitchTarget)
  }

  function closeAlbum() {
    albumShow.value = false
    // Nothing was stored yet, so redrawing from the store turns the switch back off.
    showStored()
  }

  function subscribeOpenSwitch(status: SyncSwitchStatus) {
    // If no switch is waiting, this only writes a log line, because `quorSyncChange` accepts
    // undefined.
    if (status === SyncSwitchStatus.DO_OPEN) return debounceQuorSyncChange(currentSwitchTarget)
    if (currentSwitchTarget) closeAlbum()
    currentSwitchTarget = undefined
  }

  function debounceQuorSyncChange(entry: SyncSwitch | undefined) {
    // Starts the change without waiting for it, so a failure can only be logged here. The event
    // below goes out before the result is known.
    quorSyncChange(entry).catch(logFailure)
    eventBus.emit('closeAlbumSpaceTips')
  }

  /** The service reads the switch from the database, so it is told after the store. */
  async function quorSyncChange(entry: SyncSwitch | undefined) {
    if (!entry) return commonLog('quorSyncChange value is null:{}')
    const { commands, field } = MODULES[entry.key]
    const message = messageFor(entry, entry.value ? commands.OPEN_SYNC_BUTTON : commands.CLOSE_SYNC_BUTTON)
    // Stored as 1 or 0, which `showStored` reads back by comparing with "1".
    const change = { [field]: Number(entry.value) }
    commonLog(`quorSyncChange:${JSON.stringify(change)}`)
    // If storing fails, the error leaves the function here and the service is not told of a change
    // that did not happen.
    await store.changeSettings(change)
    await triggerNotice({ ...message, exdata: '' })
  }

  // `immediate` fills the list when the page opens, and `deep` notices fields changed inside
  // `appInfo`.
  watch(() => store.appInfo, showStored, { immediate: true, deep: true })
  useBusEvent(AccountSubscribeEvents.SYNC_SWITCH_EVENT, subscribeOpenSwitch)

  return { syncSwitchList, albumShow, move, openAlbumSecondConfirm, closeAlbum }
}
