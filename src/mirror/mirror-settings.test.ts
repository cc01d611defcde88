/*
 * Checks defaults and reports through a fake channel that is only a map of listeners, so a message
 * is delivered by calling its listener. The defaults come first, because a report then overwrites
 * the one for audio.
 */
import { expect, test } from 'vitest'
import { Storage } from '@/base/common/storage'
import { getScreenWsDadta, updateStroageScreenArg } from './mirror-settings'
import { switchStates } from '@/shell/frame/shell-reports'

test('what the mirroring program reports is kept as its start needs it', () => {
  const listeners = new Map<string, (body: string) => void>()
  const on = (name: string, listener: (body: string) => void) => {
    listeners.set(name, listener)
    return () => void listeners.delete(name)
  }
  updateStroageScreenArg()
  expect([Storage.getItem('no_audio'), Storage.getItem('top_mirror_window')]).toEqual([
    'no_audio:0',
    'top_mirror_window:0',
  ])
  getScreenWsDadta({ on })
  // Zero must count as a report: only an absent value is skipped.
  listeners.get('pixels')!('{"deviceId":"a","value":0}')
  listeners.get('audio_setting_screen')!('{"deviceId":"a","value":"1"}')
  expect([Storage.getItem('screen'), Storage.getItem('no_audio')]).toEqual(['pixels:0', 'no_audio:1'])
  expect(switchStates({})).toMatchObject({ quality: '1', projection_equ: '2', close_main_panel: '1', note_syn: '2' })
})
