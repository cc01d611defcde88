/** Why a backup failed, in words. */
import { byteFormatter } from '@/base/common/number-texts'
import { DeviceType } from '@/protocol/common/vocabulary'
import { BACKUP_ERROR } from '@/state/backup-record'

/** For a full disk, `detail` begins with the missing bytes, followed by "/". */
export function getErrMsg(code: BACKUP_ERROR, deviceType: DeviceType, detail = ''): string {
  if (code === BACKUP_ERROR.COMPUTER_STORAGE_UNENOUGH) {
    return `电脑的备份路径空间不足，还需${byteFormatter(Number(detail.split('/')[0]))}才能备份`
  }
  if (code === BACKUP_ERROR.PHONE_INFO_FAILED) {
    const device = deviceType === DeviceType.PHONE ? '手机' : '平板'
    return `${device}信息获取失败，请重新连接${device}`
  }
  return '部分备份数据获取失败'
}
