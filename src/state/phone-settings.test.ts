import { expect, test } from 'vitest'
import { Storage } from '@/base/common/storage'
import { useCommonStore } from './common-store'
import { getConnectStateFn } from './phone-settings'

test('a phone is told what this computer relays', () => {
  const store = useCommonStore()
  Storage.removeItem('notify')
  const frames: string[] = []
  const tell = () => getConnectStateFn({ sendMessage: (frame) => void frames.push(frame) })
  // The switch may be kept as a string.
  store.PATCH_DATA({ key: 'appInfo', value: { vireZuzaOn: '1' as never } })
  tell()
  store.PATCH_DATA({ key: 'appInfo', value: { vireZuzaOn: 0 } })
  Storage.setItem('notify', false)
  tell()
  const all = { update_place: 'all', call: false, notify: true, brower: true, picture: true, note_relay: true }
  expect(frames.map((frame) => JSON.parse(frame.slice('PC_CONFIG:'.length)))).toEqual([
    { ...all, clipboard_switch: true },
    { ...all, notify: false, note_relay: false, clipboard_switch: true },
  ])
})
