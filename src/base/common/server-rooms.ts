/**
 * The server rooms: which countries each serves, and its hosts. The main process finds the computer's room at start-up;
 * the server addresses follow it.
 */
import { settings } from './settings'

export interface ServerRoom {
  /** Chinese name. */
  name: string
  label: 'asia' | 'in' | 'ru' | 'eu1' | 'eu2'
  /** Lower-case country codes. */
  countryCodes: string[]
  /** The account gateway, which also serves the QR-code scan, for each environment. */
  gatewayTestHost?: string
  gatewayPreHost?: string
  gatewayProdHost?: string
  /** The second brand's account server, one with a path behind the host, and its gateway. */
  pexoAccountHost?: string
  pexoGatewayHost?: string
  /** The free-transfer service for each environment. */
  feelTransTestHost?: string
  feelTransPreHost?: string
  feelTransProdHost?: string
  /** The upgrade and feedback service. */
  upgradeUrl?: string
  /** Strict data-protection rules apply in this room. */
  isStrictComp: boolean
}

type RoomHosts = Omit<ServerRoom, 'name' | 'label' | 'countryCodes' | 'isStrictComp'>

const hosts: Partial<Record<ServerRoom['label'], RoomHosts>> = settings.servers.rooms

export const serverRoomMap: ServerRoom[] = [
  {
    name: '新加坡机房',
    label: 'asia',
    countryCodes: 'my sg hk th tw vn ph bd id ae jo ke tz ng eg dz tn uz bt np sa pk lk ma kz'.split(' '),
    ...hosts.asia,
    isStrictComp: false,
  },
  { name: '印度机房', label: 'in', countryCodes: ['in'], ...hosts.in, isStrictComp: true },
  { name: '俄罗斯机房', label: 'ru', countryCodes: ['ru'], ...hosts.ru, isStrictComp: false },
  {
    name: '德国1号机房',
    label: 'eu1',
    countryCodes: 'de fr es it pl uk cz at pt hu'.split(' '),
    ...hosts.eu1,
    isStrictComp: true,
  },
  {
    name: '德国2号机房',
    label: 'eu2',
    countryCodes: 'tr au il co pe cl cr pa br'.split(' '),
    ...hosts.eu2,
    isStrictComp: true,
  },
]

/** The room that serves a country; a country that no room lists goes to the one in Singapore. */
export function serverRoomOf(countryCode: string): ServerRoom {
  const serving = (code: string) => serverRoomMap.find((room) => room.countryCodes.includes(code))
  return serving(countryCode) ?? serving('sg')!
}

/** Countries outside every room whose accounts lie in Singapore. */
export enum SpecialURLCountryCode {
  Country_UA = 'ua',
  Country_LA = 'la',
}
