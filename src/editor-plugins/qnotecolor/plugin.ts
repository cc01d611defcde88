/** Text colour, highlight, font size and the bodies of font decorations: their formats, commands and menus. */
import type { Editor, Formats } from 'hugerte'
import { colourMapVariables } from '../shared/colours'
import { closest, FILLER, matches, textNodesOf } from '../shared/dom'
import { option } from '../shared/options'
import { applyBodies, wrapInBodies, wrapTextRuns, type BodyRequest } from './bodies'

const HIGHLIGHT_COLOUR = 'yellow'
export const COLOUR_LABELS = {
  black: '黑色',
  gray: '灰色',
  lightgray: '浅灰',
  red: '红色',
  orange: '橙色',
  yellow: '黄色',
  green: '绿色',
  blue: '蓝色',
}
const PLAIN_STYLES = {
  ApplyBold: 'bold',
  ApplyItalic: 'italic',
  ApplyUnderline: 'underline',
  ApplyStrikethrough: 'strikethrough',
}

/** An element of this name has the format whatever its colour, and loses it as a whole. */
const BY_NAME = { remove: 'all', split: true, deep: true, onmatch: () => true } as const

const FORMATS: Record<string, Formats.Format> = {
  qnoteforecolor: { inline: 'span', attributes: { vcolor: '%value' }, links: true, remove_similar: true },
  qnoteaddfontsize: { inline: 'span', styles: { fontSize: '%value' }, remove_similar: true, clear_child_styles: true },
  qnotemark: { inline: 'qnote-mark', attributes: { vcolor: (vars) => vars?.value ?? HIGHLIGHT_COLOUR }, ...BY_NAME },
  qnoteunderline: {
    inline: 'qnote-underline',
    attributes: { scolor: '%key', vcolor: '%vcolor', outer: '%outer', height: '%height' },
    ...BY_NAME,
  },
  qnotesearch: { inline: 'qnote-search', exact: true },
}

/** Class and style say what these are: a table's cell, a ticked to-do, a lettered list. Clearing formats spares them. */
const STRUCTURE = '[contenteditable], [data-qnote-tag], li.done, [style*="list-style-type"]'

export default function qnotecolor(editor: Editor) {
  editor.contentStyles.push(colourStyles(editor))
  editor.on('PreInit', () => {
    const { formatter } = editor
    formatter.register(FORMATS)
    formatter.register('removeformat', [
      { selector: 'qnote-underline,qnote-mark,span[vcolor]', remove: 'all', split: true, expand: false, deep: true },
      ...formatter
        .get('removeformat')!
        .map((rule) =>
          'selector' in rule && rule.selector === '*' ? { ...rule, selector: `:not(${STRUCTURE})` } : rule,
        ),
    ])
  })
  editor.on('BeforeExecCommand', () => closeUsedCaretFormat(editor))
  addCommands(editor)
  addMenus(editor)
}

/**
 * The engine takes its holder of a format at the caret for unused while the first text in it is the filler alone. With
 * text inserted behind that, the next format would go to all of it, and the caret to an offset that doesn't exist.
 * An empty line's padding that is still there counts as text behind the caret: a format that is switched off would go
 * from the whole word.
 */
function closeUsedCaretFormat(editor: Editor) {
  const caret = editor.selection?.getRng().startContainer
  const holder = caret && closest(caret, '[data-mce-type="format-caret"]')
  if (!holder || holder.textContent === FILLER) return
  if (matches(holder.nextSibling, 'br[data-mce-bogus]')) holder.nextSibling!.remove()
  const [first] = textNodesOf(holder)
  if (first?.data === FILLER && first !== caret) first.remove()
}

/** The colour variables, dark while the root element has the class `dark`, and the text colours that use them. */
function colourStyles(editor: Editor): string {
  const variables = (dark: boolean) =>
    option(editor, 'colormap_keys')
      .filter((name) => name !== 'drak_color')
      .flatMap((name) => Object.entries(colourMapVariables(editor, name, dark)))
      .map(([name, value]) => `${name}: ${value};`)
      .join('')
  const textColours = Object.keys(option(editor, 'forecolor_map')).map(
    (name) => `span[vcolor="${name}"] { color: var(--forecolor-${name}); }`,
  )
  return [`:root { ${variables(false)} }`, `:root.dark { ${variables(true)} }`, ...textColours].join('\n')
}

function addCommands(editor: Editor) {
  const add = <T>(name: string, run: (value: T) => void) =>
    editor.addCommand(name, (_ui, value: T) => void editor.undoManager.transact(() => run(value)))

  /** The old one goes first, or the new one would only nest in it. */
  function replaceFormat(name: string, value: string) {
    if (!editor.selection.isCollapsed()) editor.formatter.remove(name, { value: null }, undefined, true)
    editor.formatter.apply(name, { value })
  }

  add('qnoteApplyMark', ({ key }: { key: string }) => replaceFormat('qnotemark', key))
  add('qnoteApplyTextcolor', ({ key, node }: { key: string; node?: HTMLElement }) => {
    if (node) wrapTextRuns(node, () => editor.dom.create('span', { vcolor: key }))
    else replaceFormat('qnoteforecolor', key)
  })
  add('qnoteApplyUnderline', (request: BodyRequest) => applyBodies(editor, request))
  add('qnoteApplyUnderlineByNode', (request: BodyRequest & { node: HTMLElement }) =>
    wrapInBodies(editor, request.node, request),
  )
  add('qnoteAddFontSize', (value: string) => editor.formatter.apply('qnoteaddfontsize', { value }))
  add('AddQnoteColor', (key: string) => replaceFormat('qnoteforecolor', key))
  add('ApplyQnoteHilitecolor', () => replaceFormat('qnotemark', HIGHLIGHT_COLOUR))
  add('qnotehilitecolor', () => editor.formatter.toggle('qnotemark'))
  editor.addQueryStateHandler('qnotehilitecolor', () => editor.formatter.match('qnotemark'))
  for (const [command, format] of Object.entries(PLAIN_STYLES)) add(command, () => editor.formatter.apply(format))
}

function addMenus(editor: Editor) {
  const colourItems = () =>
    Object.entries(COLOUR_LABELS).map(([key, text]) => ({
      type: 'menuitem' as const,
      text,
      onAction: () => void editor.execCommand('AddQnoteColor', false, key),
    }))
  const { registry } = editor.ui
  registry.addMenuButton('qnote-color', { text: '文字颜色', fetch: (show) => show(colourItems()) })
  registry.addNestedMenuItem('qnote-color', { text: '文字颜色', getSubmenuItems: colourItems })
  registry.addContextMenu('fontmenu', {
    update: (element) =>
      editor.selection.isCollapsed() || element.closest('[contenteditable="false"]') ? '' : 'qnote-color',
  })
}
