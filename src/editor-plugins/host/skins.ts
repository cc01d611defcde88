/** The backgrounds of a note. The picture skins are patterns drawn by CSS. */
import type { TextKey } from '@/base/texts'
import { SKIN_MAP, SKIN_TYPE } from '@/notes/editor-toolbar-config'

/**
 * The skin menu shows its choices in this order, since skinChoices maps the list as it stands.
 * Pairs keep each skin a number; as an object's keys they would become strings and never equal a
 * note's bgColor.
 */
export const SKIN_LABELS: [SKIN_TYPE, TextKey][] = [
  [SKIN_TYPE.White, 'home.note-skin-white'],
  [SKIN_TYPE.Gray, 'home.note-skin-gray'],
  [SKIN_TYPE.Yellow, 'home.note-skin-yellow'],
  [SKIN_TYPE.Red, 'home.note-skin-red'],
  [SKIN_TYPE.Blue, 'home.note-skin-blue'],
  [SKIN_TYPE.Flower, 'home.note-skin-flower'],
  [SKIN_TYPE.Leaf, 'home.note-skin-leaf'],
  [SKIN_TYPE.Watermelon, 'home.note-skin-watermelon'],
  [SKIN_TYPE.Boat, 'home.note-skin-boat'],
  [SKIN_TYPE.Envelope, 'home.note-skin-envelope'],
  [SKIN_TYPE.Sand, 'home.note-skin-sand'],
  [SKIN_TYPE.Cloth, 'home.note-skin-cloth'],
  [SKIN_TYPE.Olive, 'home.note-skin-olive'],
  [SKIN_TYPE.Purple, 'home.note-skin-purple'],
  [SKIN_TYPE.Green, 'home.note-skin-green'],
  [SKIN_TYPE.Pink, 'home.note-skin-pink'],
  [SKIN_TYPE.Sky, 'home.note-skin-sky'],
]

/**
 * The gradient reaches to the tile's corner, so with a gap of 36 its radius is about 25px: solid
 * ink to 3px, clear from 4px on.
 */
const dots = (ink: string, gap: number) => `radial-gradient(${ink} 12%, #0000 16%) 0 0 / ${gap}px ${gap}px`
/**
 * An angle of 0 gives horizontal lines, 90 vertical ones; skin-7 lays both over each other as a
 * grid.
 */
const lines = (ink: string, angle: number, gap: number) =>
  `repeating-linear-gradient(${angle}deg, ${ink} 0 1px, #0000 1px ${gap}px)`
/**
 * `fixed` sizes the gradient by the viewport, so a long note doesn't stretch it.
 */
const fade = (from: string, to: string) => `linear-gradient(${from}, ${to}) fixed`

/**
 * The first layer lies on top, and CSS accepts a plain colour only in the last one, so the base
 * colour must stay at the end.
 */
const PICTURES: Record<string, string> = {
  'skin-1': `${dots('#f9d9e2', 36)}, #fff7f9`,
  'skin-2': `${lines('#dcefd8', 60, 28)}, #f5fbf3`,
  'skin-3': `${dots('#f3d2d2', 24)}, ${fade('#ffeeee', '#eef9ec')}`,
  'skin-4': `${lines('#dfedfb', 120, 28)}, #f4f9fe`,
  'skin-5': `${lines('#f3ead8', 135, 20)}, #fdf8ee`,
  'skin-6': `${dots('#e6dac0', 8)}, #f8f2e4`,
  'skin-7': `${lines('#ece9e2', 0, 4)}, ${lines('#ece9e2', 90, 4)}, #f8f6f2`,
  'skin-8': fade('#f3f4e0', '#e6e9cd'),
  'skin-9': fade('#f6f1fd', '#e8defa'),
  'skin-10': fade('#effaf3', '#d9f2e3'),
  'skin-11': fade('#fff3f6', '#fddfe8'),
  'skin-12': fade('#dceefe', '#f6fbff'),
}

/** A value for `background`. A number that names no skin gives white. */
export function skinBackground(bgColor?: number | null): string {
  // A missing or null bgColor finds no entry either and takes the same fallback.
  const { kind, value } = SKIN_MAP[bgColor as SKIN_TYPE] ?? SKIN_MAP[SKIN_TYPE.White]
  // An image's value is a key of PICTURES, so a new picture skin needs an entry there too. A
  // colour can't lie above another layer, hence the gradient of one colour; a translucent one
  // mixes with the white below.
  return kind === 'image' ? PICTURES[value]! : `linear-gradient(${value} 0 0), #fff`
}
