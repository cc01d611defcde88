import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { sizeText, useSpaceFigures } from './space-figures'

const albumApi = vi.hoisted(() => ({ getWebSpaceModuleDetail: vi.fn(), getWebSpaceModuleConfig: vi.fn() }))
vi.mock('@/album/album-api', () => ({ albumApi }))

test('sizes', () => {
  const texts = [0, 1023, 1536, 1152, 2 ** 20, 2 ** 30].map(sizeText)
  expect(texts).toEqual(['0G', '0.01 KB', '1.5 KB', '1.13 KB', '1 MB', '1 GB'])
})

test.each([
  [{ CN: { useSource: { a: { label: '相册', rateColor: '#FF12AB34' } } } }, '#12AB34'],
  [{}, ''],
])('the figures are shown, with the colours of %j', async (legend, rateColor) => {
  const details = ['ALBUM', 'SMS', 'CALLS'].map((type, index) => ({ type, rate: index + 2 }))
  const sizes = { usedSize: 1024, totalSize: 1025 + 5 * 2 ** 20, reduceSize: -2048, totalSizeLabel: '5MB' }
  albumApi.getWebSpaceModuleDetail.mockResolvedValue({ ...sizes, capacitySources: [], rateInfo: { details } })
  albumApi.getWebSpaceModuleConfig.mockResolvedValue(legend)
  const space = effectScope().run(() => useSpaceFigures(true))!
  await expect.poll(() => space.useSize).toBe('1 KB')
  expect(space).toMatchObject({ reduceSize: '2 KB', isSpaceFull: false, spaceDeficiency: true })
  expect(space.modeleMemory).toMatchObject([{ width: 2, rateColor }, { width: 0 }, { width: 7 }])
})
