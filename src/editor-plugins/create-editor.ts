/** Creates a note editor. The stand-alone page and the host in the main window both start here. */
import type { Editor, RawEditorOptions } from 'hugerte'
import contentStyle from './content.css?inline'
import { engineContentStyle, hugerte } from './engine'
import { NOTE_PLUGINS, pluginStyles } from './plugins'
import { prepareSchema, SCHEMA_OPTIONS } from './schema'
import { caretPosition } from './shared/caret'
import {
  holdKeysOfInputMethod,
  keepPlaceForWords,
  keepWordsBeforeLastBreak,
  keepWordsOffSelectedBlocks,
  noticeMissedEnds,
} from './shared/composition'
import { listen } from './shared/events'
import { shortenStyles } from './shared/long-styles'
import { translate } from './shared/markup'
import { registerNoteOptions, type NoteOptions } from './shared/options'
import { keepPlaceOfTyping } from './shared/undo'
import { keepStoredForm } from './stored-form'

export type NoteEditorOptions = Omit<RawEditorOptions, 'plugins'> & Partial<NoteOptions> & { plugins?: string[] }

const ENGINE_OPTIONS: RawEditorOptions = {
  ...SCHEMA_OPTIONS,
  skin: false,
  content_css: false,
  content_security_policy: "script-src 'none'; object-src 'none'; frame-src 'none'",
  menubar: false,
  branding: false,
  promotion: false,
  contextmenu: 'textmenu tablemenu fontmenu',
  contextmenu_never_use_native: true,
  font_size_formats: [8, 10, 12, 14, 16, 18, 24, 36, 48, 64, 72].map((size) => `${size}px`).join(' '),
  format_empty_lines: true,
  paste_webkit_styles: 'text-align text-indent margin-left padding-left background-color text-decoration',
  block_unsupported_drop: false,
  // Pictures become blocks with a file of their own, never part of the note's text.
  paste_data_images: false,
  object_resizing: false,
  // As frames they would pass our rules for active content.
  convert_unsafe_embeds: false,
  text_patterns: false,
}

/** Style sheets say that a picture is loading or missing. */
const translateStyles = (css: string) =>
  css.replace(/(["'])(\p{Script=Han}+)\1/gu, (_string, _quote, text: string) => JSON.stringify(translate(text)))

export async function createEditor(target: HTMLElement, options: NoteEditorOptions = {}): Promise<Editor> {
  const [editor] = await hugerte.init({
    ...ENGINE_OPTIONS,
    content_style: [engineContentStyle, contentStyle, translateStyles(pluginStyles)].join('\n'),
    ...options,
    target,
    plugins: options.plugins ?? NOTE_PLUGINS,
    setup(editor) {
      prepare(editor)
      options.setup?.(editor)
    },
  })
  if (!editor) throw new Error('The editor could not be created')
  return editor
}

/** What the plug-ins count on. It comes before any of them. */
function prepare(editor: Editor) {
  registerNoteOptions(editor)
  editor.on('PreInit', () => {
    shortenStyles(editor)
    keepPlaceOfTyping(editor)
    prepareSchema(editor.schema)
    editor.secondParser = hugerte.html.DomParser({ validate: true, forced_root_block: false }, editor.schema)
  })
  keepStoredForm(editor)
  holdKeysOfInputMethod(editor)
  noticeMissedEnds(editor)
  keepPlaceForWords(editor)
  keepWordsOffSelectedBlocks(editor)
  keepWordsBeforeLastBreak(editor)
  listen(editor, 'getCaretPosition', (event) => (event.caretPosition = caretPosition(editor)))
  // Messages are the host's business.
  editor.on('OpenNotification', ({ notification }) => notification.close())
}
