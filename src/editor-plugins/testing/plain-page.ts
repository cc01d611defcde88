/** A plain `contenteditable` in the styles of the note, which shows what the browser's own keys do. */
import type { Editor } from 'hugerte'
import { TITLE_BLOCK } from '../shared/dom'
import type { PlainPage } from './common/probe'

export function addPlainPage(editor: Editor): PlainPage {
  const frame = document.createElement('iframe')
  frame.width = `${editor.iframeElement!.clientWidth}px`
  document.body.append(frame)
  const { body, head } = frame.contentDocument!
  for (const style of editor.getDoc().querySelectorAll('style')) head.append(style.cloneNode(true))
  body.className = editor.getBody().className
  body.contentEditable = 'true'

  return {
    load(lines: string[]) {
      const paragraphs = lines.map((line) => {
        const paragraph = document.createElement('p')
        paragraph.textContent = line.replace('^', '')
        return paragraph
      })
      body.replaceChildren(editor.getBody().querySelector(TITLE_BLOCK)!.cloneNode(true), ...paragraphs)
      const place = lines.findIndex((line) => line.includes('^'))
      frame.contentWindow!.focus()
      body.focus()
      frame.contentWindow!.getSelection()!.collapse(paragraphs[place]!.firstChild, lines[place]!.indexOf('^'))
    },
    read: () => [...body.querySelectorAll('h1, p')].map((line) => line.textContent),
  }
}
