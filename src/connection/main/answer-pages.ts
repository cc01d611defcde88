/** Answers what the pages' connection code asks: about USB devices, this computer, and the devices connected last. */
import os from 'node:os'
import { answerAtStart, answerLookup, handle, on } from '@/platform/main/channels'
import { startConnect } from './bring-up'
import { ConnectionMainUtil } from './connection-main-util'
import { DeviceManager } from './device-manager'
import { HistoryPhoneManager } from './history-phone-manager'
import { startInstallPro, uploadSimpleFile } from './packages'
import { answerUsbQuestions } from './usb-questions'

/** Called once, before the first page loads. */
export function answerConnectionQuestions() {
  answerUsbQuestions()
  handle('deviceManager/startConnect', (_page, request) => startConnect(DeviceManager.getInstance(), request))
  handle('deviceManager/startInstallPro', (_page, ...what) => startInstallPro(DeviceManager.getInstance(), ...what))
  handle('deviceManager/uploadSimpleFile', (_page, ...what) => uploadSimpleFile(...what))
  on('deviceManager/adbVersion', () => DeviceManager.getInstance().adbVersion())
  answerLookup('deviceManager/port', (_page, serial) => DeviceManager.getInstance().getPort(serial))
  answerLookup('deviceManager/attachedSince', (_page, serial) => DeviceManager.getInstance().attachedSince(serial))
  answerAboutComputer(ConnectionMainUtil.getInstance())
  answerAboutHistory(() => HistoryPhoneManager.getInstance())
}

function answerAboutComputer(computer: ConnectionMainUtil) {
  on('computer/queryHostName', () => computer.queryHostName())
  answerLookup('computer/facts', () => computer.getConnectedState())
  answerAtStart('computer/isSupportBleOrWlanConnect', () => computer.getIsSupportBleOrWlanConnect())
  answerLookup('computer/hostName', () => computer.getHostName())
  answerLookup('computer/localhostIp', () => computer.getLocalhostIp())
  answerLookup('computer/ipv4Addresses', () =>
    Object.values(os.networkInterfaces())
      .flatMap((addresses) => addresses ?? [])
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address }) => address),
  )
}

/** The store is opened with the first question. */
function answerAboutHistory(history: () => HistoryPhoneManager) {
  answerLookup('history/isHistoryDeviceEmpty', () => history().isHistoryDeviceEmpty())
  answerLookup('history/isPhoneExistInHistory', (_page, id, mode) => history().isPhoneExistInHistory(id, mode))
  answerLookup('history/allHistoryPhones', () => history().getAllHistoryPhones())
  answerLookup('history/haveAutoConnectDevice', (_page, type) => history().haveAutoConnectDevice(type))
  answerLookup('history/lastConnectDevice', (_page, type) => history().getLastConnectDevice(type))
  answerLookup('history/lastConnectDeviceType', () => history().getLastConnectDeviceType())
  answerLookup('history/setLastConnectDevice', (_page, record, keepsType) =>
    history().setLastConnectDevice(record, keepsType),
  )
}
