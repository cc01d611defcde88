/*
 * Checks the shared helpers for file names, sizes, durations, word counts and labels by fixed
 * examples. They are called directly, without an editor, and only the naming test sets the clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fileSizeText, formatDuration } from './display-texts'
import {
  doodleDataFileName,
  isVideoFile,
  makeResourceFileName,
  shortenFileName,
  timeFromResourceFileName,
} from './file-names'
import { numberToLetters } from './plain-text'
import { symbolSortLabel } from './symbol-sort'
import { countWords, truncateWords } from './words'

// Gives the real clock back, so that the date set in one test doesn't reach the next.
afterEach(() => vi.useRealTimers())

test('a resource is named by its kind, time and guid', () => {
  vi.setSystemTime(new Date(2024, 0, 25, 15, 45, 7, 5))
  const doodle = makeResourceFileName('TUYA', 'g', 'my.photo.JPG')
  expect(doodle).toBe('IMG_20240125_15450705_guid(g)_tuya.JPG')
  expect(doodleDataFileName(doodle)).toBe('IMG_20240125_15450705_guid(g)_tuya_sd.gft')
  // The name keeps whole seconds for reading back, so the 5 milliseconds are gone here.
  expect(timeFromResourceFileName(doodle)).toBe(new Date(2024, 0, 25, 15, 45, 7).getTime())
  expect(makeResourceFileName('TABLE', 'g')).toBe('TABLE_20240125_15450705_guid(g)')
})

test('file names', () => {
  expect(['a.MP4', 'mp4', 'a.aac'].map(isVideoFile)).toEqual([true, false, false])
  // Each of these characters is 2 wide: 60 make 120, and 50 fill the 100 allowed.
  expect(shortenFileName(`${'字'.repeat(60)}.png`, 100)).toBe(`${'字'.repeat(50)}.png`)
})

test('sizes and durations', () => {
  expect([0, 1023, 1536, 1048576].map(fileSizeText)).toEqual(['0 B', '1023B', '1.5KB', '1MB'])
  expect([formatDuration(3600), formatDuration(3599), formatDuration(500, 'ms')]).toEqual([
    '01:00:00',
    '59:59',
    '00:01',
  ])
})

test('words are visible characters, and a cut leaves no half of one', () => {
  expect(countWords(' \n\uFEFF|a😀')).toBe(3)
  expect([truncateWords('a b😀c', 3), truncateWords('a b😀c', 3, true)]).toEqual(['a b', '😀c'])
})

test('running labels', () => {
  expect([26, 27, 53].map(numberToLetters)).toEqual(['z', 'aa', 'ba'])
  // Angle labels start again at a after z, where numberToLetters goes on with aa.
  expect([26, 27].map((position) => symbolSortLabel('angle', position))).toEqual(['z', 'a'])
  expect([99, 100].map((position) => symbolSortLabel('frame', position))).toEqual(['99', '01'])
})
