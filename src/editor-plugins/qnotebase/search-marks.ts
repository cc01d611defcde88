/** Marks the hits of the host's search. The marks are never saved. */
import type { Editor } from 'hugerte'
import { errorText } from '@/base/common/error-text'
import { CONFIG_BLOCK, findAll, isElement, textNodesOf, TRANSIENT, unwrap } from '../shared/dom'
import { later, listen, log } from '../shared/events'
import { parseInert } from '../shared/markup'
import { HANDWRITING_TYPE } from '../shared/note-elements'

declare module '../shared/events' {
  interface NoteEvents {
    QnoteAddSearchTag: { keyword: string; noteObj?: { type: number; content: string } }
  }
}

const HANDWRITING_PAGE = '.plugin-qnotehdw'
const PAGE_TOP_GAP = 22
const PAGE_HIGHLIGHT_DELAY_MS = 300
const SCROLL_DELAY_MS = 100

export function addSearchMarks(editor: Editor) {
  editor.on('PreInit', () =>
    editor.serializer.addNodeFilter('qnote-search', (marks) => marks.forEach((mark) => mark.unwrap())),
  )
  editor.addCommand('InsertQnoteSearch', () => editor.formatter.apply('qnotesearch'))
  editor.addCommand('QnoteRemoveSearchTag', () => {
    findAll(editor.getBody(), 'qnote-search').forEach(unwrap)
    for (const page of findAll(editor.getBody(), HANDWRITING_PAGE)) page.classList.remove('active')
  })
  listen(editor, 'QnoteAddSearchTag', ({ keyword, noteObj }) => {
    if (noteObj?.type === HANDWRITING_TYPE) showHandwritingPage(editor, keyword, noteObj.content)
    else if (keyword) markHits(editor, keyword)
  })
}

function scrollTo(editor: Editor, element: Element, distanceFromTop: number) {
  editor.getWin().scrollBy({ top: element.getBoundingClientRect().top - distanceFromTop, behavior: 'smooth' })
}

function showHandwritingPage(editor: Editor, keyword: string, content: string) {
  const hit = findAll(parseInert(content), 'qnote-hdw').find((page) =>
    textNodesOf(page)
      .map((text) => `${text.data} `)
      .join('')
      .includes(keyword),
  )
  const page = findAll(editor.getBody(), HANDWRITING_PAGE)[Number(hit?.getAttribute('page')) - 1]
  if (!page) return
  scrollTo(editor, page, PAGE_TOP_GAP)
  later(editor, PAGE_HIGHLIGHT_DELAY_MS, () => page.classList.add('active'))
}

const searchedText = (node: Node) => node.textContent!.replace(/[\t\n]/g, '')

function markHits(editor: Editor, keyword: string) {
  const blocks = [...editor.getBody().childNodes]
    .filter(isElement)
    .filter((block) => !block.matches(`${TRANSIENT}, ${CONFIG_BLOCK}`) && searchedText(block).includes(keyword))
  const [first] = blocks
  if (!first) return
  later(editor, SCROLL_DELAY_MS, () => scrollTo(editor, first, (editor.getWin().innerHeight - first.offsetHeight) / 2))

  const selection = editor.selection.getRng().cloneRange()
  for (const block of blocks) {
    const text = searchedText(block)
    for (let at = text.indexOf(keyword); at >= 0; at = text.indexOf(keyword, at + keyword.length)) {
      try {
        if (!markText(editor, block, at, at + keyword.length))
          log(editor, `[QnoteAddSearchTag error 0] ${keyword} ${text} ${at}`)
      } catch (error) {
        log(editor, `[QnoteAddSearchTag error 1] ${errorText(error)} ${keyword} ${text}`)
      }
    }
  }
  editor.selection.setRng(selection)
}

/** Wraps each text node's share of the hit, so that it works inside non-editable blocks and changes no format. */
function markText(editor: Editor, block: Element, from: number, to: number): boolean {
  let count = 0
  let isMarked = false
  for (const node of textNodesOf(block)) {
    const offsets = [...node.data.matchAll(/[^\t\n]/g)].map(({ index }) => index)
    const share = offsets.slice(Math.max(from - count, 0), Math.max(to - count, 0))
    count += offsets.length
    if (!share.length) continue
    const range = editor.dom.createRng()
    range.setStart(node, share[0]!)
    range.setEnd(node, share.at(-1)! + 1)
    range.surroundContents(editor.dom.create('qnote-search'))
    isMarked = true
  }
  return isMarked
}
