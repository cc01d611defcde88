/** A toolbar button whose menu runs one command with one of several values. */
import type { Editor } from 'hugerte'

interface CommandMenu {
  text: string
  command: string
  /** The command's value to the item's text. */
  items: Record<string, string>
  /** The button shows as active while the selection has this format. */
  format?: string
}

export function addCommandMenu(editor: Editor, name: string, { text, command, items, format }: CommandMenu) {
  editor.ui.registry.addMenuButton(name, {
    text,
    fetch: (show) =>
      show(
        Object.entries(items).map(([value, text]) => ({
          type: 'togglemenuitem',
          text,
          onAction: () => editor.execCommand(command, false, value),
        })),
      ),
    onSetup(button) {
      const watch = format ? editor.formatter.formatChanged(format, button.setActive) : undefined
      return () => watch?.unbind()
    },
  })
}
