/**
 * Which servers this process talks to: the environment that the switch file names, with the account, gateway and
 * free-transfer addresses rewritten for the user's country and server room. Pages and main process each have an
 * instance of their own (`data/api-config.ts`, `data/main/api-config.ts`). The addresses are fixed when it is made: a
 * changed country or switch file counts from the next start.
 */
import { serverRoomOf, SpecialURLCountryCode, serverRoomMap } from '@/base/common/server-rooms'
import { settings } from '@/base/common/settings'
import { Storage } from '@/base/common/storage'
import {
  COMMON_CONFIG,
  FeelFreeTransUrl,
  GATEWAY_SERVER_ENUM,
  HOST_ENUM,
  PRE_CONFIG,
  PROD_CONFIG,
  TEST_CONFIG,
  type EnvironmentConfig,
} from './address-tables'

const { testHostMarker, preHostMarker, domesticDomain, internationalDomain, brazilAccountHost } = settings.servers

export type RuntimeConfig = typeof COMMON_CONFIG & EnvironmentConfig

const ENVIRONMENTS = {
  [HOST_ENUM.TEST_ENV]: TEST_CONFIG,
  [HOST_ENUM.PRE_ENV]: PRE_CONFIG,
  [HOST_ENUM.PROD_ENV]: PROD_CONFIG,
}

export interface ConfigSource {
  /** The `Host` value of the switch file, or "". */
  switchHost: () => string
  /** The environment that the web build was made for. */
  buildHost?: string
}

export class ServerConfig {
  readonly specialCountryCodeList: string[] = Object.values(SpecialURLCountryCode)
  /** This is the overseas build; for the domestic one no address is rewritten. */
  readonly isEx = true
  readonly currentRuntimeConfig: RuntimeConfig
  private readonly source: ConfigSource

  constructor(source: ConfigSource) {
    this.source = source
    this.currentRuntimeConfig = this.init()
  }

  init(): RuntimeConfig {
    const environment = this.getCurrentHost()
    Storage.setItem('serverRoomEnv', environment)
    const config: RuntimeConfig = { ...COMMON_CONFIG, ...ENVIRONMENTS[environment] }

    config.accountCommonUrl = this.getAccountUrlByCountryCode(config.accountCommonUrl)
    config.accountCenterUrl = this.getAccountUrlByCountryCode(config.accountCenterUrl)
    config.accountTokenShareUrl = this.getAccountUrlByCountryCode(config.accountTokenShareUrl)
    config.loginUrl = this.getAccountUrlByCountryCode(config.loginUrl)
    config.webAccountCenterUrl = this.getAccountUrlByCountryCode(config.webAccountCenterUrl)

    config.gatewayServer = this.getGatewayServerUrlByCountryCode(config.gatewayServer)
    config.pcRedirectUrl = this.getGatewayServerUrlByCountryCode(config.pcRedirectUrl)

    config.pexoAccountCommonUrl = this.getPexoAccountUrlByCountryCode(config.accountCommonUrl)
    config.pexoAccountCenterUrl = this.getPexoAccountUrlByCountryCode(config.accountCenterUrl)
    config.pexoAccountTokenShareUrl = this.getPexoAccountUrlByCountryCode(config.accountTokenShareUrl)
    config.pexoLoginUrl = this.getPexoAccountUrlByCountryCode(config.loginUrl)
    config.pexoWebAccountCenterUrl = this.getPexoAccountUrlByCountryCode(config.webAccountCenterUrl)

    config.feelFreeTransUrl = this.getFeelFreeTransUrlByCountryCode(config.feelFreeTransUrl)
    return config
  }

  getCurrentHost(): HOST_ENUM {
    if (this.source.buildHost !== undefined) return environmentNamed(this.source.buildHost)
    const host = this.getEnvURL()
    if (host.includes(testHostMarker)) return HOST_ENUM.TEST_ENV
    if (host.includes(preHostMarker)) return HOST_ENUM.PRE_ENV
    return HOST_ENUM.PROD_ENV
  }

  getEnvURL(): string {
    return this.source.switchHost()
  }

  getAccountUrlByCountryCode(url: string): string {
    if (!this.isEx) return url
    const international = url.replace(domesticDomain, internationalDomain)
    const code = countryCode()
    if (code === 'br') return international.replace(/^https?:\/\/[^/]+/, `https://${brazilAccountHost}`)
    const isServed = serverRoomMap.some((room) => room.countryCodes.includes(code))
    const isSpecial = this.specialCountryCodeList.includes(code.toLowerCase())
    return international.replace('://', `://${isServed && !isSpecial ? code : 'sg'}-`)
  }

  getPexoAccountUrlByCountryCode(url: string): string {
    const { pexoAccountHost } = room()
    const hostEnd = url.lastIndexOf(internationalDomain)
    if (!this.isEx || !pexoAccountHost || hostEnd < 0) return url
    return `https://${pexoAccountHost}${url.slice(hostEnd + internationalDomain.length)}`
  }

  /** Only production has a gateway in each room. */
  getGatewayServerUrlByCountryCode(url: string): string {
    if (!this.isEx) return url
    return replaceHost(url, GATEWAY_SERVER_ENUM.PROD_GATEWAY_SERVER, roomHost('gatewayProdHost'))
  }

  getFeelFreeTransUrlByCountryCode(url: string): string {
    if (!this.isEx) return url
    const test = replaceHost(url, FeelFreeTransUrl.TEST_TRANS_URL, roomHost('feelTransTestHost'))
    const pre = replaceHost(test, FeelFreeTransUrl.PRE_TRANS_URL, roomHost('feelTransPreHost'))
    return replaceHost(pre, FeelFreeTransUrl.PROD_TRANS_URL, roomHost('feelTransProdHost'))
  }

  /** The page that ends a desktop login with an account of the second brand. */
  getPexoPcRedirectUrl(): string {
    const { pcRedirectUrl } = this.currentRuntimeConfig
    const gateway = serverRoomMap.find(
      ({ gatewayProdHost, pexoGatewayHost }) => pexoGatewayHost && pcRedirectUrl.includes(`//${gatewayProdHost}/`),
    )
    if (!gateway) return pcRedirectUrl
    return pcRedirectUrl.replace(gateway.gatewayProdHost!, gateway.pexoGatewayHost!)
  }
}

const environmentNamed = (name: string) =>
  Object.values(HOST_ENUM).find((environment) => environment === name) ?? HOST_ENUM.PROD_ENV

/** A store that was edited by hand must not stop the program from starting. */
function countryCode(): string {
  const stored: unknown = Storage.getItem('countryCode')
  return (typeof stored === 'string' && stored) || 'cn'
}
const room = () => serverRoomOf(countryCode())

type HostField = 'gatewayProdHost' | 'feelTransTestHost' | 'feelTransPreHost' | 'feelTransProdHost'

/** A room without a host of its own for a service uses Singapore's. */
const roomHost = (field: HostField) => room()[field] || serverRoomOf('sg')[field]

/** Replaces the host of `from` (a scheme and host) in the address. Without a new host the address is unchanged. */
function replaceHost(url: string, from: string, host: string | undefined): string {
  const isThere = url === from || url.startsWith(`${from}/`)
  return isThere && host ? `https://${host}${url.slice(from.length)}` : url
}
