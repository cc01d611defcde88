/*
 * Checks how device names are shortened for display and how Bluetooth ids become hexadecimal text.
 */
import { expect, test } from 'vitest'
import { maskDeviceName, transformBleId } from './device-texts'

// `Pad Air 5` has 9 characters, more than 6, so only three at each end stay.
test.each([
  [' quorPad Air 5 ', 'Pad****r 5'],
  ['QUOR', ''],
  ['Tab 6', 'Tab 6'],
  [undefined, ''],
])('shows %j as %j', (name, shown) => expect(maskDeviceName(name)).toBe(shown))

test.each([
  ['a1B2', '61314232'],
  ['ab', '6162'],
  [12, ''],
])('turns the Bluetooth id %j into %j', (id, hex) => expect(transformBleId(id)).toBe(hex))
