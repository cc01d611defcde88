import { expect, test } from 'vitest'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { ServerConfig } from './api-config'
import { addressesOf } from './room-addresses'

function configFor(countryCode: string | undefined, switchHost = '') {
  setStorageBackend(memoryBackend(countryCode ? { countryCode } : {}))
  return new ServerConfig({ switchHost: () => switchHost })
}

test.each([
  [undefined, 'sg-account.quor-global', 'gateway-sg', 'account.pexo.example', 'transfer-sg'],
  ['my', 'my-account.quor-global', 'gateway-sg', 'account.pexo.example', 'transfer-sg'],
  ['in', 'in-account.quor-global', 'gateway-in', 'account.pexo.example/in', 'transfer-in'],
  ['ru', 'ru-account.quor-global', 'gateway-ru', 'ru-account.quor-global.example', 'transfer-sg'],
  ['ua', 'sg-account.quor-global', 'gateway-sg', 'account.pexo.example', 'transfer-sg'],
  ['de', 'de-account.quor-global', 'gateway-eu', 'de-account.quor-global.example', 'transfer-sg'],
  ['br', 'conta.quor-global', 'gateway-sg', 'conta.quor-global.example', 'transfer-sg'],
])('the country %s has its own addresses', (country, account, gateway, pexo, transfer) => {
  const { currentRuntimeConfig } = configFor(country)
  expect(currentRuntimeConfig).toMatchObject({
    loginUrl: `https://${account}.example/#/login`,
    webAccountCenterUrl: `https://${account}.example/#/personalCenter`,
    gatewayServer: `https://${gateway}.quor-global.example`,
    pcRedirectUrl: `https://${gateway}.quor-global.example/account/cookie/getHtml`,
    pexoLoginUrl: `https://${pexo}/#/login`,
    feelFreeTransUrl: `https://${transfer}.quor-global.example`,
  })
})

test.each([
  ['', 'prod', 'https://gateway-in.quor-global.example', 'https://transfer-in.quor-global.example'],
  [
    'https://pre-api.x.example',
    'pre',
    'https://pre-gateway.quor-global.example',
    'https://pre-transfer.quor-global.example',
  ],
  [
    'https://test-pre-api.x.example',
    'test',
    'https://test-gateway.quor-global.example',
    'https://test-transfer-sg.quor-global.example',
  ],
])(
  'the switch to "%s" chooses %s, whose gateway is the same for every room',
  (host, environment, gateway, transfer) => {
    const config = configFor('in', host)
    expect(config.currentRuntimeConfig).toMatchObject({ gatewayServer: gateway, feelFreeTransUrl: transfer })
    expect(config.getCurrentHost()).toBe(environment)
    expect(Storage.getItem('serverRoomEnv')).toBe(environment)
  },
)

test('a login with the second brand ends on that brand’s gateway, where there is one', () => {
  const path = '/account/cookie/getHtml'
  expect(configFor('in').getPexoPcRedirectUrl()).toBe(`https://gateway-in.pexo.example${path}`)
  expect(configFor('de').getPexoPcRedirectUrl()).toBe(`https://gateway-eu.quor-global.example${path}`)
})

test('three rooms have services of their own', () => {
  expect(['asia', 'in', 'ru', 'eu1', 'eu2'].filter(addressesOf)).toEqual(['asia', 'in', 'ru'])
})
