/** Reads the account's cloud space, and turns it into what the widget shows. */
import { reactive } from 'vue'
import { albumApi } from '@/album/album-api'
import type { SpaceFigures, SpaceLegend } from '@/album/cloud-replies'
import { commonLog } from '@/base/common/log'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { failureText } from '@/state/account-api'
import { getSpaceStatus } from '@/state/cloud-space'

const KIB = 1024
const UNITS = [
  ['GB', KIB ** 3],
  ['MB', KIB ** 2],
  ['KB', KIB],
] as const

/** The bar's segments. The last one takes every type that the others don't. */
const LABELS = ['相册', '澄木笔记', '其他']
const TYPES = ['ALBUM', 'ZEDURA']

export function sizeText(bytes: number): string {
  if (bytes === 0) return '0G'
  const [unit, size] = UNITS.find(([, each]) => bytes >= each) ?? []
  return size ? `${Math.round((bytes * 100) / size) / 100} ${unit}` : '0.01 KB'
}

/** A width is a share of the whole space, in per cent. */
const emptySegments = () => LABELS.map((label) => ({ label, rateColor: '', width: 0 }))

export function useSpaceFigures(isWeb: boolean) {
  const space = reactive({
    useSize: '0',
    totalSize: '0',
    reduceSize: '',
    freeSpace: '',
    isSpaceFull: false,
    spaceDeficiency: false,
    modeleMemory: emptySegments(),
  })

  function takeDetail(detail: SpaceFigures) {
    space.useSize = sizeText(detail.usedSize)
    space.reduceSize = sizeText(Math.abs(detail.reduceSize))
    space.totalSize = detail.totalSizeLabel
    const status = getSpaceStatus(detail)
    space.isSpaceFull = status === 'SPACE_FULL'
    space.spaceDeficiency = status === 'SPACE_NOT_ENOUGH'
    space.freeSpace = detail.capacitySources.findLast(({ type }) => type === 'free')?.label ?? space.freeSpace
    let others = 0
    for (const { type, rate } of detail.rateInfo.details) {
      const index = TYPES.indexOf(type)
      space.modeleMemory.at(index)!.width = index < 0 ? (others += rate) : rate
    }
  }

  function takeColours({ CN: { useSource } }: SpaceLegend) {
    for (const key of Object.keys(useSource).sort()) {
      const { label, rateColor } = useSource[key]!
      const segment = space.modeleMemory.find((each) => each.label === label)
      // The server's colours are "#AARRGGBB".
      if (segment && rateColor) segment.rateColor = rateColor[0] + rateColor.slice(3)
    }
  }

  /** What was read before a failure stays. */
  async function getInfo() {
    const question = { version: 'v1' } as const
    try {
      const detail = await (isWeb ? albumApi.getWebSpaceModuleDetail : albumApi.getPcSpaceModuleDetail)(question)
      const legend = await (isWeb ? albumApi.getWebSpaceModuleConfig : albumApi.getPcSpaceModuleConfig)(question)
      if (typeof detail?.usedSize !== 'number') throw new Error('the server gave no figures')
      takeDetail(detail)
      takeColours(legend)
    } catch (error) {
      commonLog(`get space error:${failureText(error)}`)
    }
  }

  void getInfo()
  useBusEvent(EVENT_BUS_ENUM.GET_SPACE_FULL_INFO, () => {
    space.modeleMemory = emptySegments()
    return getInfo()
  })
  return space
}
