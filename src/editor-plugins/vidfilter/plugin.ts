/** Gives every saved paragraph an id. Only for editors that ask for it. */
import type { Editor } from 'hugerte'
import { makeVid } from '../shared/ids'

export default function vidfilter(editor: Editor) {
  editor.on('PreInit', () =>
    editor.serializer.addNodeFilter('p', (paragraphs) => {
      for (const paragraph of paragraphs) if (!paragraph.attr('vid')) paragraph.attr('vid', makeVid('p'))
    }),
  )
}
