/** Notes store colours by name. This turns CSS colours back into names, and the colour maps into CSS variables. */
import type { Editor } from 'hugerte'
import { option, type ColourMap } from './options'

const FALLBACK_COLOUR = 'red'

const withoutBlanks = (text: string) => text.replace(/\s/g, '')

function colourMap(editor: Editor, name: string): ColourMap {
  return (editor.options.isRegistered(`${name}_map`) && editor.options.get<ColourMap>(`${name}_map`)) || {}
}

interface MapEntry {
  group?: string
  key: string
  value: string | string[]
}

function entriesOf(map: ColourMap, group?: string): MapEntry[] {
  return Object.entries(map).flatMap(([key, value]) =>
    typeof value === 'string' || Array.isArray(value) ? [{ group, key, value }] : entriesOf(value, key),
  )
}

let index: Map<string, string> | undefined

function colourKeyIndex(editor: Editor) {
  if (index) return index
  const entries = option(editor, 'colormap_keys').flatMap((name) => entriesOf(colourMap(editor, name)))
  index = new Map(entries.map(({ key, value }) => [withoutBlanks([value].flat()[0] ?? ''), key]))
  index.delete('')
  return index
}

/** The name of a colour written as #rrggbb, rgb() or rgba(); '' when it has none. */
export function colourToKey(editor: Editor, colour = ''): string {
  const parts = rgbaParts(colour).map((part) => (part.includes('.') ? Number(part).toFixed(1) : part))
  return colourKeyIndex(editor).get(withoutBlanks(`rgba(${parts.join(',')})`)) ?? ''
}

function rgbaParts(colour: string): string[] {
  if (colour.startsWith('#')) return [...[1, 3, 5].map((at) => `${parseInt(colour.slice(at, at + 2), 16)}`), '1.0']
  const [, alpha, parts] = /rgb(a?)\(([^()]*)\)/.exec(colour) ?? []
  return parts ? [...parts.split(','), ...(alpha ? [] : ['1.0'])] : []
}

/** For stored attributes, which hold a name or, in old notes, an rgba() value. */
export function colourToKeyOrDefault<T extends string | undefined>(editor: Editor, value: T, fallback?: string) {
  if (!value?.includes('rgba')) return value
  return colourKeyIndex(editor).get(withoutBlanks(value)) ?? (fallback || FALLBACK_COLOUR)
}

export function defaultColourKey(editor: Editor, group: string, type: string): string {
  return option(editor, 'defaultcolor_map')[group]?.[type] || FALLBACK_COLOUR
}

/** `--main-red`, `--font-mark-red`, and for a pair `--divider-smile-red0` and `--divider-smile-red1`. */
export function colourMapVariables(editor: Editor, mapName: string, dark = false): Record<string, string> {
  const darkEntries = entriesOf((dark && option(editor, 'drak_color_map')[mapName]) || {})
  const variables: Record<string, string> = {}
  for (const { group, key, value } of entriesOf(colourMap(editor, mapName))) {
    const name = `--${[mapName, group, key].filter(Boolean).join('-')}`
    // The dark values of pairs stand under the colour name alone.
    const darkGroup = Array.isArray(value) ? undefined : group
    const darkValue = darkEntries.find((entry) => entry.key === key && entry.group === darkGroup)?.value
    if (Array.isArray(value)) value.forEach((colour, at) => (variables[name + at] = darkValue?.[at] || colour))
    else variables[name] = typeof darkValue === 'string' ? darkValue : value
  }
  return variables
}
