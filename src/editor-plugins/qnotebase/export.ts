/** Prepares a note for the host's export to a word-processor file or to PDF. */
import type { Editor } from 'hugerte'
import { findAll } from '../shared/dom'
import { escapeHtml } from '../shared/markup'
import { NoteHtmlExporter } from '../shared/note-html-exporter'

declare global {
  interface Window {
    /** Set by the host. Gets the prepared document, and the error when something failed. */
    ExportTransformDomCallback?: (result: HTMLElement | Document | '', error?: unknown) => void
  }
}

type ExportRequest = { editor?: Editor } & ({ type: 'word'; dom: HTMLElement } | { type: 'pdf'; doc: Document })

/** What fits on a page, in pixels. */
const PAGE = { width: 550, height: 624 }

/**
 * Both kinds end in the same callback, but a Word export yields a newly built document, while a
 * PDF export hands back the very `doc` of the request.
 */
export function addExport(editor: Editor) {
  editor.addCommand('ExportTransformDom', (_ui, request: ExportRequest) => {
    const exporter = new NoteHtmlExporter(request.editor ?? editor, true)
    const prepared =
      request.type === 'word'
        ? wordDocument(exporter, request.dom)
        : exporter
            .dealWithQnoteImages(request.doc, findAll(request.doc, '.plugin-image_source'))
            .then(() => request.doc)
    // Both handlers go into one `then`, so an error thrown by the callback itself doesn't call it
    // a second time. After a failure Word gets an empty string and PDF its own document, each with
    // the error.
    prepared.then(
      (result) => window.ExportTransformDomCallback?.(result),
      (error) => window.ExportTransformDomCallback?.(request.type === 'word' ? '' : request.doc, error),
    )
  })
}

async function wordDocument(exporter: NoteHtmlExporter, note: HTMLElement): Promise<HTMLElement> {
  // The title is read from the note itself and becomes the heading. Without a title block the
  // heading is empty.
  const title = note.querySelector('div[data-qnote-tag="qnote-title"]')?.textContent.trim() ?? ''
  const content = await exporter.parse(note)
  findAll<HTMLImageElement>(content, 'img').forEach(fitOnPage)
  for (const table of findAll(content, 'table')) table.setAttribute('cellspacing', '0')
  // Only the title is plain text and needs escaping. The content is markup already.
  const html =
    '<html><head><meta http-equiv="Content-Type" content="text/html; charset=utf-8"><style>td { width: 100px; }</style>' +
    `</head><body><h2 style="text-align: center;">${escapeHtml(title)}</h2>${content.outerHTML}</body></html>`
  return new DOMParser().parseFromString(html, 'text/html').documentElement
}

/**
 * Shrinks and never enlarges. A picture of 500 by 1000 has the ratio 2, so the height allows
 * floor(624 / 2) = 312 as width, and it becomes 312 by 624.
 */
function fitOnPage(picture: HTMLImageElement) {
  const ratio = picture.height / picture.width
  // A width of 0 gives NaN or Infinity, and such a picture is left as it is.
  if (!Number.isFinite(ratio)) return
  picture.width = Math.min(picture.width, PAGE.width, Math.floor(PAGE.height / ratio))
  picture.height = Math.round(picture.width * ratio)
  picture.style.cssText = `width: ${picture.width}px; height: ${picture.height}px;`
}
