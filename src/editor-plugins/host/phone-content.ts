/** Has the connected phone take a photo, scan a text, pick from its album or draw, and inserts the result. */
import type { Editor } from 'hugerte'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { t } from '@/base/texts'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { getDownloadFile } from '@/connection/phone-actions/downloads'
import { requestPhone } from '@/connection/phone-actions/request-phone'
import { ACTION_CODE, WS_ACTION, WS_CODE, type ActionResult } from '@/connection/phone-actions/vocabulary'
import { noteGlobalData } from '@/notes/editor-link'
import { NOTE_EVENT_BUS_ENUM } from '@/notes/events'
import { fire, listen, showMessage } from '../shared/events'

/** A request that is pending when its connection ends is never answered. */
const CONNECTION_CHECK_MS = 1000

/** Ends the call that is under way. There is one at most. */
let cancelCall: (() => void) | undefined

export async function takeFromPhone(editor: Editor, action: WS_ACTION) {
  // The phone is already waiting for the user, and the bubble that says so may be out of view.
  if (noteGlobalData.curCallingType === action) return void fire(editor, 'ScrollToBubble')
  cancelCall?.()
  const phone = MobileDeviceManager.getConnectMobileDevice()
  if (!phone) return showMessage(editor, 'warning', '该设备未连接')

  const call = beginCall(editor, phone, action)
  try {
    const { code, data } = await send(phone, action, ACTION_CODE.FIRE)
    if (code !== WS_CODE.SUCCESS || call.isOver()) return
    const result = action === WS_ACTION.TAKE_ALBUM ? await fetchAlbumFiles(editor, phone, data as object[]) : data
    if (call.isOver()) return
    call.end()
    insert(editor, action, result)
  } catch (error) {
    const reason = (error as Partial<ActionResult>).msg
    commonLog(`The phone's ${action} failed: ${reason ?? errorText(error)}`, 'error')
    if (!call.isOver()) showMessage(editor, 'error', reason || t('home.note-insert-failed'))
  } finally {
    call.end()
  }
}

function send({ device }: MobileDevice, action: WS_ACTION, requestCode: ACTION_CODE) {
  const isWaitRes = requestCode === ACTION_CODE.FIRE
  return requestPhone.triggerAction({ action, requestCode, deviceType: device.deviceType! }, { isWaitRes })
}

/** Shows the bubble until the call ends: by its result, the bubble's button, leaving the note or a lost connection. */
function beginCall(editor: Editor, phone: MobileDevice, action: WS_ACTION) {
  const isConnected = () => MobileDeviceManager.getAllDevices().includes(phone)
  const isOver = () => cancelCall !== cancel
  const stops = [
    listen(editor, 'CancelDeviceAction', cancel),
    eventBus.on(NOTE_EVENT_BUS_ENUM.LEAVE_INTERRUPT_IMEDI, cancel),
  ]
  const check = setInterval(() => {
    if (isConnected()) return
    end()
    showMessage(editor, 'warning', '该设备未连接')
  }, CONNECTION_CHECK_MS)

  function cancel() {
    end()
    if (isConnected()) void send(phone, action, ACTION_CODE.CANCEL)
  }

  function end() {
    if (isOver()) return
    cancelCall = undefined
    clearInterval(check)
    for (const stop of stops) stop()
    Object.assign(noteGlobalData, { isCallingApp: false, curCallingType: '' })
    fire(editor, 'HideBubble')
  }

  cancelCall = cancel
  Object.assign(noteGlobalData, { isCallingApp: true, curCallingType: action })
  editor.focus()
  fire(editor, 'ShowBubble', {
    params: { info: t('home.note-go-on-at-phone', phone.device.mobileDeviceName), param: { action } },
  })
  return { isOver, end }
}

/** Only those that the note has room for are fetched. */
async function fetchAlbumFiles(editor: Editor, { device }: MobileDevice, offered: object[]) {
  const { res } = fire(editor, 'InsertBeforeCheck', { res: { data: offered } })
  const files: (File | null)[] = []
  for (const { filePath } of res.data) files.push(await getDownloadFile(filePath!, WS_ACTION.TAKE_ALBUM, device))
  return files
}

function insert(editor: Editor, action: WS_ACTION, result: unknown) {
  fire(editor, 'BeforeInsertChangeRange')
  if (action === WS_ACTION.TAKE_DOC) return void fire(editor, 'QnoteInsertPureContent', { text: String(result) })
  const received = result as (File | null)[]
  if (action === WS_ACTION.TAKE_GRAFFITI) {
    const [file, tuyafile] = received
    if (!file) return showMessage(editor, 'error', '未获取到涂鸦信息')
    return void editor.execCommand('InsertQnoteTuyaFiles', false, { file, tuyafile, needSuccessNotice: true })
  }
  if (received.includes(null)) showMessage(editor, 'error', '下载出错了')
  // One file of a wrong size would end the whole batch.
  const files = received.filter(
    (file) => file && !fire(editor, 'QnoteFileInsertBefore', { fileName: file.name, fileSize: file.size }).isLimit,
  )
  if (files.length) editor.execCommand('InsertQnoteDocFiles', false, { files, needSuccessNotice: true })
}
