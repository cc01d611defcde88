/** Wi-Fi channels by their centre frequencies, and how two links share the radio. */

const CHANNELS_5GHZ = [36, 40, 44, 48, 52, 56, 60, 64, 100, 104, 108, 112, 116, 120, 124, 128, 132, 136, 140, 144]
CHANNELS_5GHZ.push(149, 153, 157, 161, 165)

const entries: [channel: number, frequency: number][] = [
  ...Array.from({ length: 13 }, (_, at): [number, number] => [at + 1, 2412 + 5 * at]),
  ...CHANNELS_5GHZ.map((channel): [number, number] => [channel, 5000 + 5 * channel]),
]

/** From "2412MHz" to 1, and back. @public */
export const FrequencyChannelConfig: Readonly<Record<string | number, string | number>> = Object.fromEntries(
  entries.flatMap(([channel, frequency]) => [
    [`${frequency}MHz`, channel],
    [channel, `${frequency}MHz`],
  ]),
)

/** -1 when there is no such frequency. */
export function channelOf(frequency: number | undefined): number {
  return Number(FrequencyChannelConfig[`${frequency}MHz`] ?? -1)
}

/** In MHz; -1 when there is no such channel. */
export function frequencyOf(channel: number): number {
  return Number.parseInt(String(FrequencyChannelConfig[channel] ?? -1), 10)
}

export enum P2P_CONNECT_SCENE {
  /** Two bands. */
  DBS = 'DBS',
  /** Two channels of one band. */
  MCC = 'MCC',
  /** One channel. */
  SCC = 'SCC',
  UNKNOWN = '',
}

/** How the computer's WLAN and the phone's Wi-Fi Direct link share the radio, from their frequencies in MHz. */
export function getScene(a: number, b: number): P2P_CONNECT_SCENE {
  if (!(a > 0 && b > 0)) return P2P_CONNECT_SCENE.UNKNOWN
  if (a === b) return P2P_CONNECT_SCENE.SCC
  return Math.trunc(a / 1000) === Math.trunc(b / 1000) ? P2P_CONNECT_SCENE.MCC : P2P_CONNECT_SCENE.DBS
}
