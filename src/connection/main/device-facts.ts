/** What an attached device tells about itself, in the form in which the window's lists have it. */
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { DeviceType } from '@/protocol/common/vocabulary'

type Properties = Record<string, string>

/** The first of these properties that is set holds the device's marketing name. */
const MARKETING_NAMES = ['ro.quor.market.name', 'ro.config.marketing_name', 'ro.pexo.market.name']

export function readFacts(properties: Properties): Omit<AdbDeviceEntry, 'id'> {
  const isPad = properties['ro.quor.device.type'] === 'tablet'
  return {
    type: isPad ? DeviceType.PAD : DeviceType.PHONE,
    model: MARKETING_NAMES.map((name) => properties[name]).find(Boolean) ?? properties['ro.product.model'],
    brand: readBrand(properties),
    sdkVer: Number.parseInt(properties['ro.build.version.sdk'] ?? '', 10),
  }
}

/** In lower case, word by word: a capital after a small letter begins a new word. */
export function readBrand(properties: Properties): string {
  const words = (properties['ro.product.brand'] ?? '').replace(/(\p{Ll})(?=\p{Lu})/gu, '$1 ')
  return words.trim().split(/\s+/).join(' ').toLowerCase()
}
