import { expect, test, vi } from 'vitest'
import { cloudDiskApi } from './cloud-disk-api'

vi.mock('../request-web', () => ({ requestWeb: async (request: unknown) => request }))
vi.mock('../api-config', () => ({
  ApiConfig: { getInstance: () => ({ currentRuntimeConfig: { gatewayServer: 'https://own.example/api', id: 7 } }) },
}))

test.each([
  ['https://own.example/a.png', true],
  ['http://own.example/a.png', false],
  ['https://own.example.other.example/a.png', false],
  ['https://own.example@other.example/a.png', false],
  ['nonsense', false],
])('%s is fetched with the account: %s', async (url, openid) => {
  expect(await cloudDiskApi.networkdownload(url)).toMatchObject({ url, openid })
})

test("a file's address takes the page's scheme, and is empty when a part is missing", () => {
  const file = { domain: 'https://disk.example', metaId: 'm', stsToken: 't' }
  expect(cloudDiskApi.preview(file)).toBe('http://disk.example/api/file/webdisk/source/m?stsToken=t')
  expect(cloudDiskApi.previewThumb({ ...file, style: 'w50h50' })).toBe('')
})
