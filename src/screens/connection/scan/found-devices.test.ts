/*
 * Checks how listFoundDevices merges, limits and orders two plain lists. No store or history is
 * needed, since the test for known devices is passed in as a function.
 */
import { expect, test } from 'vitest'
import { listFoundDevices } from './found-devices'

const others = Array.from({ length: 25 }, (_, at) => ({ deviceId: `other-${at}` }))
const own = (id: string) => ({ deviceId: id, isOpenIdSame: true })
const idsOf = (...lists: Parameters<typeof listFoundDevices>) => listFoundDevices(...lists).map(({ id }) => id)

test('own and marked devices come first, then known ones, and of the others the first twenty', () => {
  const wlan = [...others, own('own-1'), { deviceId: 'marked', guide: '1' }, own('own-2')]
  const ids = idsOf(wlan, [{ id: 'own-3', isOpenIdSame: true }], ({ id }) => id === 'other-7')
  expect(ids.slice(0, 4)).toEqual(['own-1', 'own-2', 'own-3', 'other-7'])
  // 20 of the 25 others and the 3 own devices make 23; own devices don't count towards the limit.
  expect(ids).toHaveLength(23)
  // Being marked doesn't get a device past the limit.
  expect(ids).not.toContain('marked')
})

test('what both have found is one entry, at the place where the network has it', () => {
  const [first, second] = listFoundDevices(
    [{ deviceId: 'a' }, { deviceId: 'b' }],
    [{ id: 'b', isOpenIdSame: true }],
    () => false,
  )
  // The WLAN entry's facts win.
  expect(first).toEqual({ id: 'a', wlan: { deviceId: 'a' } })
  // Bluetooth has b as an own device, but the WLAN facts decide the group, so b doesn't move ahead
  // of a.
  expect(second).toEqual({ id: 'b', wlan: { deviceId: 'b' }, ble: { id: 'b', isOpenIdSame: true } })
})
