/** How far the backup of one device's pictures and videos to the computer has come. */
import { twoDigits } from '@/base/common/number-texts'

export enum BACKUP_STATUS {
  BACKUP_NEVER_STARTED = 0,
  BACKUP_NOT_STARTED = 1,
  BACKUP_DOING = 2,
  BACKUP_START = 3,
  BACKUP_SUCCESS = 4,
  BACKUP_FAILED = 10,
}

export enum BACKUP_ERROR {
  NONE = 0,
  SWITCH_CLOSE = 1000,
  PHONE_INFO_FAILED = 1001,
  PHONE_NOT_SUPPORT = 1002,
  GET_IMG_INFO_FAILED = 1003,
  IMG_INFO_FAILED = 1004,
  IMG_DOWNLOAD_FAILED = 1010,
  COMPUTER_STORAGE_UNENOUGH = 1020,
}

/** What started a backup run. */
export enum BACKUP_TRIGGER {
  ON_CONNECT = 1,
  ON_SWITCH_CHANGE = 2,
  ON_SAVE_PATH_CHANGE = 3,
  ON_FM_REFRESH = 4,
  ON_FM_UPLOAD = 5,
  ON_BACKUP_AGAIN = 6,
}

const UNKNOWN: number = -1

export const DEFAULT_DEVICE = {
  /** The device's key; see `buildDeviceName`. */
  deviceName: '',
  /** Items copied in the running backup. */
  backupIndex: 0,
  unBackupCount: UNKNOWN,
  hasBackupCount: UNKNOWN,
  totalFileCount: UNKNOWN,
  status: BACKUP_STATUS.BACKUP_NEVER_STARTED,
  lastBackupTime: UNKNOWN,
  errorCode: BACKUP_ERROR.NONE,
  errorMsg: '',
  isDownloadThumb: false,
  isAutoBackup: false,
}

export type BackupRecord = typeof DEFAULT_DEVICE

/** As "2024/05/01 09:30", in local time. @public */
export function dateFormatter(time: number): string {
  const date = new Date(time)
  const [month, day, hour, minute] = [date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes()].map(
    twoDigits,
  )
  return `${date.getFullYear()}/${month}/${day} ${hour}:${minute}`
}

/** The two lines of a device's card. `otherMsg` is markup. */
export function cardTexts(record: BackupRecord) {
  const { status, hasBackupCount } = record
  const showsCount = hasBackupCount > 0 && status !== BACKUP_STATUS.BACKUP_DOING
  return { hasBackupMsg: showsCount ? `已备份${hasBackupCount}个` : '', otherMsg: progressMarkup(record) }
}

function progressMarkup(record: BackupRecord): string {
  // Nothing but numbers gets into the markup, whatever the backup has reported.
  const done = Number(record.backupIndex)
  const left = Number(record.unBackupCount)
  const isLeftKnown = left > UNKNOWN
  switch (record.status) {
    case BACKUP_STATUS.BACKUP_START:
      return '正在备份'
    case BACKUP_STATUS.BACKUP_DOING:
      return isLeftKnown ? `正在备份<span class="backup-ing">${done}</span>/${done + left}个` : '正在备份'
    case BACKUP_STATUS.BACKUP_FAILED:
      return `<span class="backup-err">${isLeftKnown ? `备份异常，${left}个未备份` : '备份异常'}</span>`
    case BACKUP_STATUS.BACKUP_SUCCESS:
      return record.lastBackupTime > UNKNOWN ? `上次备份时间：${dateFormatter(record.lastBackupTime)}` : ''
    case BACKUP_STATUS.BACKUP_NEVER_STARTED:
    case BACKUP_STATUS.BACKUP_NOT_STARTED:
      return isLeftKnown ? `${left}个未备份` : ''
    default:
      return ''
  }
}
