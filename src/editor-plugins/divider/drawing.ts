/** The two dividers whose drawing follows from their width. One without a valid size is drawn in the standard size. */
import { clamp } from '@vueuse/core'

const XXOO_SIZES = [
  { cross: 8, radius: 6, stroke: 2.5, gap: 6 },
  { cross: 10, radius: 7, stroke: 3, gap: 8 },
  { cross: 14, radius: 10, stroke: 4.5, gap: 13 },
]
const SMILE_SIZES = [
  { centre: 10, radius: 7.5 },
  { centre: 11, radius: 8.5 },
  { centre: 11.5, radius: 8.5 },
]

const sizeFrom = <T>(sizes: T[], size = '') => sizes[Number(size || 1)] ?? sizes[1]!

export function drawDivider({ dataset, clientWidth, clientHeight, lastElementChild: svg }: HTMLElement) {
  if (!clientWidth || svg?.localName !== 'svg') return
  const draw = dataset.dividerType === 'smile' ? drawSmileDivider : drawXxooDivider
  svg.innerHTML = draw(clientWidth, clientHeight, dataset.popoverSize)
}

/** A lace that sags between two rings, deeper on a narrow page. */
export function drawSmileDivider(width: number, _height: number, size?: string): string {
  const { centre, radius } = sizeFrom(SMILE_SIZES, size)
  const reach = clamp((91760 - 30 * width) / 1648, 20, 50)
  const sag = clamp((47840 - 16 * width) / 1648, 10, 26)
  const end = width - centre
  const rings = [centre, end].map((x) => `<circle cx="${x}" cy="${centre}" r="${radius}"></circle>`)
  return `${rings.join('')}<path d="M${centre} ${centre}C${reach} ${sag} ${end - reach} ${sag} ${end} ${centre}"></path>`
}

/** As many pairs as fit, with the gaps changed so that the row fills the width exactly. */
export function drawXxooDivider(width: number, height: number, size?: string): string {
  const { cross, radius, stroke, gap } = sizeFrom(XXOO_SIZES, size)
  const space = gap + 2 * stroke
  const marks = cross + 2 * radius
  const pairs = Math.ceil(width / (marks + 2 * space))
  const endsWithCross = Math.ceil((width + 2 * radius + 2 * space) / (marks + 2 * space)) > pairs
  const free = width - pairs * marks - stroke
  const between = endsWithCross ? (free - cross) / (2 * pairs) : free / (2 * pairs - 1)
  const top = (height - cross) / 2

  let drawing = ''
  for (let index = 0; index < pairs + Number(endsWithCross); index++) {
    const left = index * (marks + 2 * between) + stroke / 2
    drawing += `<path d="M${left} ${top}l${cross} ${cross}M${left + cross} ${top}l${-cross} ${cross}"></path>`
    if (index < pairs)
      drawing += `<circle cx="${left + cross + between + radius}" cy="${height / 2}" r="${radius}"></circle>`
  }
  return `<g stroke-width="${stroke}">${drawing}</g>`
}
