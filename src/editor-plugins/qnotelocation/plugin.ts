/** The card of a place that was attached to the note on the phone. */
import type { Editor } from 'hugerte'
import { addBlockRules, blockAttributes, div, tag } from '../shared/block-rules'
import { collectKeyedValues } from '../shared/blocks'
import { createNode, escapeHtml, parseInert } from '../shared/markup'

export default function qnotelocation(editor: Editor) {
  addBlockRules(editor, 'qnote-location', {
    parse(stored) {
      // `loc` is HTML, of which only the text counts.
      const place = escapeHtml(parseInert(stored.attr('loc') ?? '').textContent)
      const content = div(
        'plugin-location-con',
        div('plugin-location-icon'),
        tag('p', { 'data-qnote-key': 'location' }, place),
      )
      return tag('div', { class: 'plugin-location', ...blockAttributes('qnote-location') }, content)
    },
    serialize(card) {
      // An empty paragraph has been padded with a line break by now.
      const loc = collectKeyedValues(card).location?.[0]?.replace(/<br\b[^>]*>/g, '')
      return createNode('qnote-location', { loc: loc ?? '' })
    },
  })
}
