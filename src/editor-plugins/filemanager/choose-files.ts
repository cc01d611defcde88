/** The system's file chooser. */

interface Chooser {
  /** Without the dot. */
  extensions: string[]
  multiple?: boolean
  id?: string
}

/** `onChosen` isn't called when the user cancels. */
export function chooseFiles(
  { extensions, multiple = true, id = 'qnote-input-file' }: Chooser,
  onChosen: (files: File[]) => void,
) {
  // An input stays in the page until `change` or `cancel` fires, so one left by an earlier call
  // goes first and the id stays unique.
  document.getElementById(id)?.remove()
  // `['png', 'jpg']` becomes `.png,.jpg`, the form that `accept` takes.
  const accept = extensions.map((extension) => `.${extension}`).join()
  const input = Object.assign(document.createElement('input'), { type: 'file', id, accept, multiple, hidden: true })
  input.addEventListener('cancel', () => input.remove())
  input.addEventListener('change', () => {
    input.remove()
    if (input.files?.length) onChosen([...input.files])
  })
  document.body.append(input)
  input.click()
}
