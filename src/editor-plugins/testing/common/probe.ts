/** What the page of the editor's tests offers to them, besides the stand-alone page's globals. */

export interface EditorProbe {
  /** From now on, timers that have a delay run only in `passTime`. */
  holdTimers(): void
  passTime(ms: number): Promise<void>
  /** Loads a whole note. "[" and "]" in its text are the ends of the selection, "^" is the caret. */
  load(xml: string): void
  /** Loads a whole note as the host does. */
  open(xml: string): void
  /** The whole note as the host saves it. */
  read(): string
  /** All lines and fields as they show, with "|" for the caret. There is none while a symbol or a block is selected. */
  textWithCaret(): string
  /** The characters that the screen shows in the content and the saved note lacks. */
  unsavedText(): string
  /** Adds a plain `contenteditable` below the editor. */
  addPlainPage(): void
  /** Only there once it was added. */
  plainPage?: PlainPage
  /** The arguments of the events of that name since the note was loaded. */
  heard(name: string): Record<string, unknown>[]
}

export interface PlainPage {
  /** Shows these lines below the title of the open note. "^" is the caret. */
  load(lines: string[]): void
  read(): string[]
}

/** Steers the page's stand-in for the file services. */
export interface FileProbe {
  /** The open note's resources: file name to stored-file id. */
  resources: Record<string, string>
  /** What every transfer ends with, in place of success. */
  failure?: { status: string; errcode?: string }
  /** Paths that were opened with the system, and requests to recover files. */
  opened: string[]
  downloads: object[]
  progressCalls: number
  /** No transfer ends between these two. */
  hold(): void
  release(): void
  reset(): void
}
