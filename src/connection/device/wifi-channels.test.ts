import { expect, test } from 'vitest'
import { channelOf, frequencyOf, getScene } from './wifi-channels'

test.each([
  [1, 2412],
  [13, 2472],
  [36, 5180],
  [165, 5825],
])('channel %i is at %i MHz', (channel, frequency) => {
  expect(frequencyOf(channel)).toBe(frequency)
  expect(channelOf(frequency)).toBe(channel)
})

test('knows no channel 14, and no frequency that is absent', () => {
  expect([frequencyOf(14), channelOf(2484), channelOf(undefined)]).toEqual([-1, -1, -1])
})

test.each([
  [2412, 2412, 'SCC'],
  [2412, 2437, 'MCC'],
  [2437, 5180, 'DBS'],
  [0, 5180, ''],
  [-1, 2412, ''],
])('links at %i and %i MHz: %j', (a, b, scene) => expect(getScene(a, b)).toBe(scene))
