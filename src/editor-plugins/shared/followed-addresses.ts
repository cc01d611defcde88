/**
 * Which addresses in a note's markup are loaded. Markup comes from the clipboard, from shared articles and from other
 * devices: it must not reach the files of this computer, its devices and shares, or its services.
 */
import type { AstNode, Editor } from 'hugerte'
import { isWebAddress } from '@/data/files/web-address'
import { isLoadingNote } from './blocks'
import { parseInert, serializeNode } from './markup'

const PICTURES = ['img', 'qnote-image', 'qnote-shorthand', 'qnote-hdw']
const PLAYERS = ['video', 'qnote-video', 'qnote-audio2']
/** Other attributes than `src` by which an element loads something. No note needs them. */
const LOADING_ATTRIBUTES = ['srcset', 'poster', 'background']
/** What may hide an address in a style: CSS allows escapes in a function's name, and values in custom properties. */
const LOADING_STYLE = /url|image|src|\\|--/i
const LOADING_DRAWING = /url|image|import|href|src|\\/i
/** A block whose address isn't followed ends like one whose file can't be fetched. */
const UNREACHABLE = 'about:invalid'

/** Where the program itself has found stored files. Blocks that are moved within the note are parsed with these. */
const storedFiles = new Set<string>()

export function followStoredFile(...addresses: string[]) {
  for (const address of addresses) storedFiles.add(address)
}

/** A stored note loads no more than its own files and pictures on the web; a paste brings the files of its blocks. */
function isFollowed(element: string, address: string, isPasted: boolean): boolean {
  if (storedFiles.has(address)) return true
  const isPicture = PICTURES.includes(element)
  if (!isPicture && !PLAYERS.includes(element)) return false
  if (/^(?:data|blob):/i.test(address)) return true
  // Office programs put the pictures of a copied text into local files.
  if (isPasted && element === 'qnote-image' && /^file:/i.test(address)) return true
  return (isPicture || isPasted) && isWebAddress(address)
}

export const ADDRESS_ATTRIBUTES = ['src', 'style', ...LOADING_ATTRIBUTES]

export function dropUnfollowedAddresses(editor: Editor, node: AstNode) {
  // The engine keeps a drawing in one piece. Those of our own blocks name no address.
  if (node.name === 'svg' && LOADING_DRAWING.test(serializeNode(node))) return node.remove()

  const drop = (name: string, instead: string | null = null) =>
    node.attr({ [name]: instead, [`data-mce-${name}`]: null })
  for (const name of LOADING_ATTRIBUTES) if (node.attr(name)) drop(name)

  const isPasted = !isLoadingNote(editor)
  const src = node.attr('src')
  if (src && !isFollowed(node.name, src, isPasted)) {
    const needsFile = isPasted && node.name.startsWith('qnote-') && !node.attr('copy')
    drop('src', needsFile ? UNREACHABLE : null)
  }
  if (!isHarmless(node.attr('style'))) drop('style')
}

function isHarmless(text = ''): boolean {
  if (!LOADING_STYLE.test(text)) return true
  const { style } = parseInert('')
  style.cssText = text
  return [...style].every((name) => {
    const value = style.getPropertyValue(name)
    // Only these keep what was written; elsewhere the browser puts every address into the form below.
    if (name.startsWith('--')) return !/[(\\]/.test(value)
    return [...value.matchAll(/url\("(.*?)"\)/g)].every(([, address]) => isFollowed('img', address!, false))
  })
}
