/** The store `backup`: the backup records of the phone and the tablet. The connection reads them when a device leaves. */
import { defineStore } from 'pinia'
import { computed, reactive, toRefs } from 'vue'
import { deepCopy } from '@/base/deep-copy'
import { DeviceType } from '@/protocol/common/vocabulary'
import { BACKUP_STATUS, cardTexts, DEFAULT_DEVICE, type BackupRecord } from './backup-record'
import './pinia'

const { BACKUP_NEVER_STARTED, BACKUP_NOT_STARTED, BACKUP_START } = BACKUP_STATUS

type RecordKey = 'phoneInfo' | 'padInfo'

/**
 * Anything but a phone, even a missing type, means the tablet's record.
 */
const keyOfType = (type?: DeviceType): RecordKey => (type === DeviceType.PHONE ? 'phoneInfo' : 'padInfo')

export const useBackupStore = defineStore('backup', () => {
  const state = reactive({
    show: false,
    currentDeviceType: DeviceType.PHONE,
    phoneInfo: { ...DEFAULT_DEVICE },
    padInfo: { ...DEFAULT_DEVICE },
  })
  type State = typeof state

  function SET_DATA<K extends keyof State>({ key, value }: { key: K; value: State[K] }) {
    // Copied, so that later changes to the caller's object don't reach the store, nor the store's
    // changes the caller or `DEFAULT_DEVICE`.
    state[key] = deepCopy(value)
  }

  const change = (key: RecordKey, fields: Partial<BackupRecord>) =>
    SET_DATA({ key, value: { ...state[key], ...fields } })
  // The phone is found only while its record carries this name, so `INIT_DEVICE_INFO` has to set
  // it first. Any other name leads to the tablet.
  const keyOfName = (name: string): RecordKey => (state.phoneInfo.deviceName === name ? 'phoneInfo' : 'padInfo')
  const recordOf = (type?: DeviceType) => state[keyOfType(type)]
  const showDevice = computed(() => recordOf(state.currentDeviceType))

  return {
    ...toRefs(state),
    recordOf,
    showDevice,
    infoForConnect: computed(() => {
      const { isAutoBackup, status } = showDevice.value
      return { isAutoBackup, status, ...cardTexts(showDevice.value) }
    }),

    SET_DATA,
    TOGGLE_VISIBILITY: (value: boolean) => SET_DATA({ key: 'show', value }),
    UPDATE_SHOW_DEVICE_TYPE: (value: DeviceType) => SET_DATA({ key: 'currentDeviceType', value }),
    INIT_DEVICE_INFO: ({ type, info }: { type: DeviceType; info: Partial<BackupRecord> }) =>
      change(keyOfType(type), info),
    // The defaults cover every field, so the name and the switch are reset too.
    RESET_DEVICE_INFO: (type: DeviceType) => change(keyOfType(type), DEFAULT_DEVICE),

    TOGGLE_BACKUP_SWITCH({ name, flag }: { name: string; flag: boolean }) {
      // The counts stay as they were: with 12 items left, switching off makes the card say that 12
      // are not backed up.
      change(keyOfName(name), { isAutoBackup: flag, status: flag ? BACKUP_START : BACKUP_NOT_STARTED })
    },

    /** The switch has the last word: a report from before it was flipped neither starts nor stops the backup. */
    UPDATE_DEVICE_INFO({ name, info }: { name: string; info: Partial<BackupRecord> }) {
      const key = keyOfName(name)
      // A report without a status counts as idle, so it is dropped while the switch is on.
      const status = info.status ?? BACKUP_NEVER_STARTED
      const isIdle = status === BACKUP_NEVER_STARTED || status === BACKUP_NOT_STARTED
      // With the switch off, a late report of `BACKUP_DOING` with `backupIndex` 3 still updates
      // the index, but its status is stored as `BACKUP_NOT_STARTED`. With the switch on, an idle
      // report is ignored as a whole, including its counts.
      if (!state[key].isAutoBackup) change(key, { ...info, status: isIdle ? status : BACKUP_NOT_STARTED })
      else if (!isIdle) change(key, info)
    },
  }
})
