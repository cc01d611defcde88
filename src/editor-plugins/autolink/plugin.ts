/** The engine's automatic links, which also answer whether a pasted text is an address. */
import type { Editor } from 'hugerte'
import { hugerte } from '../engine'
import { listen } from '../shared/events'

declare module '../shared/events' {
  interface NoteEvents {
    qnoteAutoLinkReg: { text: string; isLink?: boolean; href?: string }
  }
}

/** Taken before this plug-in is registered under the same name. */
const linkWhileTyping = hugerte.PluginManager.get('autolink')!

export default function autolink(editor: Editor, url: string) {
  linkWhileTyping(editor, url)
  listen(editor, 'qnoteAutoLinkReg', (event) => {
    if (!event.text) return
    const address = editor.options.get<RegExp>('autolink_pattern')!.exec(event.text)?.[0] ?? ''
    event.isLink = Boolean(address)
    if (address.startsWith('www.')) event.href = `http://${address}`
    else event.href = address.includes('@') && !/^[a-z][\w.+-]*:/i.test(address) ? `mailto:${address}` : address
  })
}
