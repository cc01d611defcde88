/*
 * Checks that filter changes reach the right device and the storage. The tests open a page on
 * `useFilterSettings`, make changes and let `pass` run the delays out, then compare what `toldTo`
 * and `storedFilters` give. The last one leaves the page out and puts broken values straight into
 * the storage.
 */
import { expect, test } from 'vitest'
import { Storage } from '@/base/common/storage'
import { commonFilterList } from '@/mirror/filters'
import { DeviceType } from '@/protocol/common/vocabulary'
import { storedFilters } from '@/mirror/filters'
import { connect, openPage, pass, toldTo } from '../testing/devices'
import { useFilterSettings } from './filter-settings'

test('the custom filter turns the general one off, and a drag is sent once', async () => {
  const phone = connect('phone')
  const page = openPage(useFilterSettings)
  page.changeAppInfo('customFilters', true)
  await pass(300)
  // The message for switching on is still waiting here, so these moves replace it: one message
  // leaves, with hue 90.
  for (const hue of [30, 60, 90]) page.customValueChange(0, hue)
  await pass(100)
  page.changeAppInfo('customFilters', false)
  await pass(400)
  const customFilters = [{ title: 'hue', value: 90 }, { value: 0 }, { value: 0 }, { value: 0 }]
  expect(toldTo(phone)).toMatchObject([
    ['on_update_filters_info', { type: 'customFilters', customFilters, commonFilters: '' }],
    ['on_update_filters_info', { type: 'noFilters', customFilters: '', commonFilters: '' }],
  ])
  // Switching the custom filter on stored `commonFilters` as false, and switching it off doesn't
  // bring that back.
  expect(storedFilters('phone')).toMatchObject({ commonFilters: false, customFilterList: customFilters })
})

test('a change belongs to the device it was made for, and the page opens again on the chosen one', async () => {
  const [phone, pad] = [connect('phone'), connect('pad', DeviceType.PAD)]
  const page = openPage(useFilterSettings)
  page.changeAppInfo('commonFilters', false)
  // `beforeChange` flushes the waiting switch while the phone is still current; otherwise the
  // change would be stored for the pad.
  page.selectDevice(pad)
  page.commonFileterChange(commonFilterList()[3]!)
  page.leave()
  await pass(400)
  expect(toldTo(phone).map(([, message]) => message)).toMatchObject([{ type: 'noFilters' }])
  expect(toldTo(pad).map(([, message]) => message)).toMatchObject([{ commonFilters: { name: 'soft' } }])
  expect(openPage(useFilterSettings).filters).toMatchObject({ commonFilters: true, activeCommonFilter: { value: '2' } })
})

test('without a device nothing is stored', async () => {
  const page = openPage(useFilterSettings)
  page.changeAppInfo('customFilters', true)
  // The switch is already on in the page's own state, so this passes the guard and reaches `set`,
  // which stores nothing without a device.
  page.customValueChange(1, 2)
  await pass(400)
  expect([Storage.has('customFiltersStorage'), Storage.has('customFilterListStorage')]).toEqual([false, false])
})

test.each([[7], [[null]], [[{ deviceId: 'phone', value: 'rubbish' }]]])(
  'the stored value %j shows as the default',
  (value) => {
    const defaults = storedFilters('phone')
    for (const key of ['commonFilters', 'customFilters', 'activeCommonFilter', 'customFilterList'] as const) {
      Storage.setItem(`${key}Storage`, value as never)
    }
    expect(storedFilters('phone')).toEqual(defaults)
  },
)
