/*
 * Runs frames through the real dispatcher, registry and handler groups, with a bare stub in place
 * of the device. The table sends one frame to a new dispatcher, whose groups register themselves
 * while it is constructed, and compares the kind and payload that come out. The second test adds
 * handlers of its own for one kind and collects their names in a shared list over four frames.
 */
import { expect, test, vi } from 'vitest'
import { MESSAGE_EVENT_TYPE as Kind } from '@/protocol/common/frame-kinds'
import type { WebsocketMessageHandler } from '../device/socket-events'
import { websocketMessageDispatch } from './dispatch'
import { IWebsocketMsgHandler } from './message-handler'
import { MsgEventHandler } from './parsers'

const socketEvents = { mobileDevice: { device: {} } } as WebsocketMessageHandler

// The prefix is cut off exactly as the kind spells it: after `res_authrity` a colon remains,
// `:{"auth":1}` isn't JSON, and so the payload stays a string. An empty body fails to parse too
// and stays ''.
test.each([
  ['res_authrity{"auth":1}', Kind.RES_AUTHRITY, { auth: 1 }],
  ['res_authrity:{"auth":1}', Kind.RES_AUTHRITY, ':{"auth":1}'],
  ['SHADOW_LIKE:{"type":"startup","cmd":"x"}', Kind.SHADOW_LIKE, { type: 'startup', cmd: 'x' }],
  ['{"state":"normal"}', Kind.HEART_MSG, { state: 'normal' }],
  ['connectCenterMsg:{"a":{"state":"normal"}}', Kind.HEART_MSG, 'connectCenterMsg:{"a":{"state":"normal"}}'],
  ['close:scan_to_usb', Kind.WS_ACTIVE_CLOSE, ':scan_to_usb'],
  ['FILE_MANAGER:{"cmd":"x"}', Kind.SMART_VISION, 'FILE_MANAGER:{"cmd":"x"}'],
  ['FILE_MANAGER_SWITCH:{"on":true}', Kind.FILE_MANAGER_SWITCH, { on: true }],
  ['PHONE_DEVICEID:12', Kind.DEVICE_BLE_ID, '12'],
  ['picture:', Kind.NOTIFY_SCREEN_SHOT_SYNC, ''],
  ['UPDATE_AUDIO_APP{}', undefined, undefined],
  ['', undefined, undefined],
])('takes %j to its kind', (frame, command, data) => {
  const dispatch = new websocketMessageDispatch(socketEvents)
  const heard = vi.fn()
  for (const { handlers } of dispatch.messageEventTypeManager.values()) {
    // Set on the instance, the spy hides the class's own method, so no operation runs against the
    // empty device.
    for (const { handler } of handlers) handler.messageProcess = heard
  }
  dispatch.dispacthMessage(frame)
  expect(heard.mock.calls).toEqual(command ? [[{ command, data }]] : [])
})

test('a handler hears one frame or all until it is removed, and keeps no other from hearing them', () => {
  const dispatch = new websocketMessageDispatch(socketEvents)
  const heard: string[] = []
  const listen = (name: string) => {
    const handler = new IWebsocketMsgHandler(dispatch)
    handler.messageProcess = () => void heard.push(name)
    return handler
  }
  const parser = new MsgEventHandler(Kind.NOTE_SYNC_COMPLETE)
  dispatch.once(parser, listen('once'))
  dispatch.on(parser, listen('always'))
  // 'once' is removed while this frame is being delivered. The dispatcher loops over a copy of the
  // list, otherwise 'always' would move up and be skipped.
  dispatch.dispacthMessage('NOTE_SYNC_COMPLETE:{}')
  dispatch.dispacthMessage('NOTE_SYNC_COMPLETE:{}')
  expect(heard).toEqual(['once', 'always', 'always'])

  const removed = listen('removed')
  dispatch.on(parser, removed)
  dispatch.removeListener(Kind.NOTE_SYNC_COMPLETE, removed)
  // A second removal must find no entry and change nothing; a splice at -1 would take out the last
  // handler, 'always'.
  dispatch.removeListener(Kind.NOTE_SYNC_COMPLETE, removed)
  dispatch.dispacthMessage('NOTE_SYNC_COMPLETE:{}')
  dispatch.removeAllListeners(Kind.NOTE_SYNC_COMPLETE)
  dispatch.dispacthMessage('NOTE_SYNC_COMPLETE:{}')
  // The first three names were checked above. The third frame adds one 'always', and the fourth
  // adds nothing.
  expect(heard.slice(3)).toEqual(['always'])
})
