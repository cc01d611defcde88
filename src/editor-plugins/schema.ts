/** Tells the engine what a note is made of. What it doesn't know it drops, elements and attributes alike. */
import type { RawEditorOptions, Schema } from 'hugerte'
import { BLOCK_ELEMENTS, INLINE_ELEMENTS, NOTE_ELEMENTS } from './shared/note-elements'

const DRAWING_ELEMENTS = ['svg', 'path', 'circle', 'rect', 'polygon', 'ellipse', 'g']
/** Declaring these anew also keeps the engine from clearing one that holds no text, but a symbol, a marker or a cell's area. */
const TEXT_ELEMENTS = ['div', 'p', 'span', 'ul', 'ol', 'dl', 'li', 'td']

export const SCHEMA_OPTIONS: RawEditorOptions = {
  custom_elements: [...INLINE_ELEMENTS.map((name) => `~${name}`), ...BLOCK_ELEMENTS].join(),
  extended_valid_elements: [...NOTE_ELEMENTS, ...TEXT_ELEMENTS, ...DRAWING_ELEMENTS]
    .map((name) => `${name}[*]`)
    .concat('font[color|face|size|style]')
    .join(),
  // A to-do list is edited as a dl with li items.
  valid_children: '+dl[li|dl|ul|ol],+ul[dl],+ol[dl]',
  indent: false,
  entities: '160,nbsp',
  convert_urls: false,
  convert_fonts_to_spans: false,
  remove_trailing_brs: false,
}

export function prepareSchema(schema: Schema) {
  // "Any attribute" would let event handlers through.
  for (const rule of Object.values(schema.elements)) {
    for (const attribute of rule.attributePatterns ?? []) attribute.pattern = /^(?!on)/i
  }
  // Otherwise clearing a format leaves empty bodies and marks at its edges.
  for (const name of ['qnote-underline', 'qnote-mark', 'qnote-search']) {
    for (const map of [schema.getNonEmptyElements(), schema.getMoveCaretBeforeOnEnterElements()]) {
      delete map[name]
      delete map[name.toUpperCase()]
    }
  }
}
