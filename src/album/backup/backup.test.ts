/*
 * Checks what a user sees of a backup and what is kept of it: the card's texts, the store's choice
 * of reports, the saved record and the wording of errors. Records start from `DEFAULT_DEVICE` with
 * a few fields changed. The saving test depends on a fake clock, because the limit on progress
 * saves compares times.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { byteFormatter } from '@/base/common/number-texts'
import { DeviceType } from '@/protocol/common/vocabulary'
import { BACKUP_STATUS, cardTexts, DEFAULT_DEVICE } from '@/state/backup-record'
import { useBackupStore } from '@/state/backup-store'
import { getErrMsg } from './error-texts'
import { buildDeviceName, getDeviceInfo, initDeviceInfo, saveDeviceInfo } from './saved-devices'

const { BACKUP_DOING, BACKUP_FAILED, BACKUP_NOT_STARTED, BACKUP_SUCCESS } = BACKUP_STATUS

// Each row changes a record with 5 files backed up. The running total is backupIndex plus
// unBackupCount, 3 + 7 = 10.
test.each([
  [{ hasBackupCount: 0 }, '', ''],
  [{ unBackupCount: 0 }, '已备份5个', '0个未备份'],
  [{ status: BACKUP_DOING, backupIndex: 3, unBackupCount: 7 }, '', '正在备份<span class="backup-ing">3</span>/10个'],
  [{ status: BACKUP_FAILED }, '已备份5个', '<span class="backup-err">备份异常</span>'],
  [
    { status: BACKUP_SUCCESS, lastBackupTime: +new Date(2024, 4, 1, 9, 5) },
    '已备份5个',
    '上次备份时间：2024/05/01 09:05',
  ],
])('the card of %j', (fields, hasBackupMsg, otherMsg) => {
  expect(cardTexts({ ...DEFAULT_DEVICE, hasBackupCount: 5, ...fields })).toEqual({ hasBackupMsg, otherMsg })
})

test("the device's switch decides which reports count", () => {
  const store = useBackupStore()
  const name = 'phone'
  store.INIT_DEVICE_INFO({ type: DeviceType.PHONE, info: { deviceName: name } })
  // The switch is still off, so this report must leave the status alone.
  store.UPDATE_DEVICE_INFO({ name, info: { status: BACKUP_DOING } })
  expect(store.infoForConnect.status).toBe(BACKUP_NOT_STARTED)
  store.TOGGLE_BACKUP_SWITCH({ name, flag: true })
  store.UPDATE_DEVICE_INFO({ name, info: { status: BACKUP_DOING } })
  // A running backup can't fall back to not started, and the report is dropped whole: backupIndex
  // stays 0.
  store.UPDATE_DEVICE_INFO({ name, info: { status: BACKUP_NOT_STARTED, backupIndex: 9 } })
  store.UPDATE_DEVICE_INFO({ name: 'another', info: { backupIndex: 4 } })
  expect([store.phoneInfo, store.padInfo]).toMatchObject([{ status: BACKUP_DOING, backupIndex: 0 }, { backupIndex: 4 }])
})

test('progress is saved twice a second at most, an end at once', () => {
  // This also holds Date.now() still, so exactly 200 ms pass between the two progress saves.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const name = initDeviceInfo(buildDeviceName({ mobileDeviceName: 'X1' })).deviceName
  saveDeviceInfo(name, { status: BACKUP_DOING, backupIndex: 1 })
  vi.advanceTimersByTime(200)
  saveDeviceInfo(name, { status: BACKUP_DOING, backupIndex: 2 })
  // Any status but BACKUP_DOING skips the limit. The merge keeps backupIndex 1, as the report with
  // 2 came within 500 ms and was dropped.
  saveDeviceInfo(name, { status: BACKUP_SUCCESS })
  expect(getDeviceInfo('X1+ ')).toMatchObject({ deviceName: name, status: BACKUP_SUCCESS, backupIndex: 1 })
})

test('sizes and errors in words', () => {
  // G is the largest unit: 2 ** 41 / 2 ** 30 = 2048.
  expect([-1, 512, 2 ** 20, 2 ** 41].map(byteFormatter)).toEqual(['0K', '512B', '1.00MB', '2048.00G'])
  expect(getErrMsg(1020, DeviceType.PHONE, '1536/9')).toContain('还需1.50KB才能')
  expect(getErrMsg(1001, DeviceType.PAD)).toBe('平板信息获取失败，请重新连接平板')
})
