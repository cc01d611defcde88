/**
 * Edited content as HTML that other programs can show, and that a paste into a note turns back into what it was.
 * Blocks keep their edited form for that; pictures and to-do lists carry their note XML in an attribute.
 */
import type { Editor } from 'hugerte'
import { toDataUrl } from '@/base/data-url'
import { BOOKMARK, CONFIG_BLOCK, findAll, rename, SYMBOL, TITLE_BLOCK, TRANSIENT, unwrap } from './dom'
import { parseInert } from './markup'
import { option } from './options'
import { loadXHR } from './pictures'
import { symbolCharacters } from './symbol-sort'

/** The blocks whose file is copied when they are pasted. */
export const COPIED_BLOCKS =
  '.plugin-image, .plugin-video, .plugin-audio, .plugin-doc, .plugin-table, .plugin-shorthand, .plugin-layout'

const EDITING_ONLY = [TRANSIENT, BOOKMARK, TITLE_BLOCK, CONFIG_BLOCK, '.plugin-layout-edit'].join()
const PICTURE = 'img.plugin-image_source'

export class NoteHtmlExporter {
  /** In export mode the result leaves the program for good: colours are written out and pictures are embedded. */
  constructor(
    private readonly editor: Editor,
    private readonly isExport = false,
  ) {}

  /** Leaves the element as it is. */
  async parse(element: HTMLElement): Promise<HTMLElement> {
    const root = parseInert(element.innerHTML)
    if (!this.isExport) Object.assign(root.dataset, element.dataset)
    for (const unwanted of findAll(root, EDITING_ONLY)) unwanted.remove()
    findAll(root, 'qnote-search').forEach(unwrap)
    for (const list of findAll(root, 'dl[data-qnote-tag="qnote-todo"]')) this.renderTodos(list)
    for (const block of findAll(root, '[data-qnote-tag="qnote-image"]')) this.renderPicture(block)
    if (this.isExport) {
      this.writeColoursOut(root)
      writeInWords(root)
      await this.dealWithQnoteImages(root.ownerDocument, findAll(root, PICTURE))
    }
    return root
  }

  /** Embeds the pictures, whose addresses mean nothing outside the program, and notes their size. */
  async dealWithQnoteImages(_document: Document, pictures: HTMLElement[]): Promise<void> {
    await Promise.all(
      pictures.map(async (picture) => {
        const address = picture.getAttribute('src')
        if (!address) return
        const file = await loadXHR(address)
        const bitmap = await createImageBitmap(file)
        picture.setAttribute('src', await toDataUrl(file))
        picture.setAttribute('width', String(bitmap.width))
        picture.setAttribute('height', String(bitmap.height))
        bitmap.close()
      }),
    )
  }

  private storedFormOf(block: HTMLElement): string {
    return this.editor.serializer.serialize(block, { format: 'html', selection: true })
  }

  private renderTodos(todos: HTMLElement) {
    const stored = this.storedFormOf(todos)
    const list = rename(todos, 'ul')
    list.removeAttribute('data-qnote-tag')
    list.dataset.qnoteCopytarget = stored
    for (const item of findAll(list, 'li.done')) item.className = 'done'
  }

  private renderPicture(block: HTMLElement) {
    block.dataset.copy = '1'
    const picture = block.ownerDocument.createElement('img')
    picture.className = 'plugin-image_source'
    picture.setAttribute('src', block.querySelector('img')?.getAttribute('src') ?? '')
    Object.assign(picture.dataset, { qnoteCopy: 'true', qnoteCopytarget: this.storedFormOf(block) })
    // Without its block, a picture would stand in one line with the next.
    if (this.isExport) block.replaceChildren(picture)
    else block.replaceWith(picture)
  }

  private writeColoursOut(root: HTMLElement) {
    const textColours: Record<string, string> = option(this.editor, 'forecolor_map')
    const markColours: Record<string, string> = option(this.editor, 'font_map').mark
    for (const span of findAll(root, 'span[vcolor]')) span.style.color = textColours[span.getAttribute('vcolor')!] ?? ''
    for (const mark of findAll(root, 'qnote-mark')) {
      rename(mark, 'span').style.backgroundColor = markColours[mark.getAttribute('vcolor') ?? 'yellow'] ?? ''
    }
  }
}

/** What only our style sheet and player can show. */
function writeInWords(root: HTMLElement) {
  for (const item of findAll(root, '[data-qnote-copytarget] > li')) {
    const isDone = item.className === 'done'
    item.style.cssText += isDone ? 'list-style-type: "☑"; text-decoration: line-through' : 'list-style-type: "☐"'
  }
  for (const symbol of findAll(root, SYMBOL)) {
    const characters = root.ownerDocument.createElement('strong')
    characters.textContent = `${symbolCharacters(symbol)} `
    symbol.replaceWith(characters)
  }
  for (const divider of findAll(root, '.plugin-divider')) divider.replaceWith(root.ownerDocument.createElement('hr'))
  for (const media of findAll(root, '.plugin-video, .plugin-audio')) {
    media.textContent = media.querySelector<HTMLElement>('[data-name]')?.dataset.name ?? ''
  }
}
