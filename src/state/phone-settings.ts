/**
 * The settings frame "PC_CONFIG:", which tells a phone what this computer relays. Sent when its connection opens,
 * and when a sync switch moves.
 */
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { programFacts } from '@/base/program'
import { isClipboardShared } from '@/data/common/stored-switches'
import { useCommonStore } from './common-store'

/** `vireZuzaOn` is given when the notes' sync switch has moved and isn't stored yet. */
export function getConnectStateFn(
  device: { sendMessage(text: string): void },
  vireZuzaOn = useCommonStore().appInfo.vireZuzaOn,
) {
  const isNoteRelayOn = Boolean(Storage.getItem('note_relay') ?? true)
  const config = {
    update_place: 'all',
    call: false,
    notify: Storage.getItem('notify') ?? true,
    brower: Storage.getItem('brower') ?? true,
    picture: Storage.getItem('picture') ?? true,
    note_relay: isNoteRelayOn && String(vireZuzaOn) === '1',
    ...(programFacts().platform === 'win32' && { clipboard_switch: isClipboardShared() }),
  }
  commonLog(`appVue sned success data:${JSON.stringify(config)},note_relay:${isNoteRelayOn},note_sync:${vireZuzaOn}`)
  device.sendMessage(`PC_CONFIG:${JSON.stringify(config)}`)
}
