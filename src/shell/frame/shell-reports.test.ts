/*
 * Checks the parameters that three reports build from stored settings. Each case fills a fresh
 * in-memory storage, runs one report and compares part of what reached the mocked `sendTask`. The
 * cases cover the defaults of an empty storage, stored values that are converted on the way, and
 * the effect of a login.
 */
import { expect, test, vi } from 'vitest'
import { sendTask } from '@/analytics/entry-points'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { quitReport, setBtnStateReport } from './shell-reports'
import { reportMainWindowClose } from './window-reports'

vi.mock('@/analytics/entry-points')

const switches = () => setBtnStateReport({ vireZuzaOn: 1, albumSyncOn: 0 })

// In the second case `pixels:0` ends in 0 and gives quality 1, and close mode 1 is reported as 2.
// In the last, 61 seconds round up to 2 minutes.
test.each([
  [switches, {}, { quality: '3', close_main_panel: '1', clipboard: '1', photo_relay: '1', note_syn: '2' }],
  [
    switches,
    { screen: 'pixels:0', closeMode: '1', pc_clipboard_switch: 0, picture: false, no_audio: 'no_audio:1' },
    { quality: '1', close_main_panel: '2', clipboard: '0', photo_relay: '0', projection_equ: '2' },
  ],
  [switches, { userInfo: { token: 't' } }, { note_syn: '1', album_syn: '0' }],
  [quitReport, {}, { boot_up: 0, user_experience_program: 0, clipboard_switch: 1, cast_screen: 0 }],
  [quitReport, { pc_clipboard_switch: 0, openScreenSwitch: true }, { clipboard_switch: 0, cast_screen: 1 }],
  [
    reportMainWindowClose,
    { moduleSort: ['info', 'album', 'note'], openTime: { openTime: Date.now() - 61_000 } },
    { app_list: 'inf_flow&photo&note', duration: 2 },
  ],
])('%o with %j stored reports %j', (report, stored, params) => {
  setStorageBackend(memoryBackend(stored))
  report()
  // The last call counts, because closing the main window sends two tasks and the second has these
  // parameters.
  expect(vi.mocked(sendTask).mock.lastCall?.[0].params).toMatchObject(params)
})
