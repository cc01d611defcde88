/**
 * The program's windows as its features see them. What shows them is the affair of the folder `chromium`; nothing here
 * or in any feature names it.
 */
import { EventEmitter } from 'node:events'
import type { PageHandle } from './channels'

export interface Size {
  width: number
  height: number
}

export interface Bounds extends Size {
  x: number
  y: number
}

export interface WindowOptions extends Size {
  /** Where the window stands; the middle of the screen when absent. */
  x?: number
  y?: number
  /** False: the window isn't seen until `show`. */
  show?: boolean
  /** What the page finds as `__metaData`. */
  metaData?: Record<string, unknown>
  /** The page is enlarged by this factor. */
  zoom?: number
  looks?: Partial<WindowLooks>
}

/** Options for a window's looks that not every system supports. They are stored either way, and can be read back. */
export interface WindowLooks {
  frame: boolean
  transparent: boolean
  resizable: boolean
  maximizable: boolean
  fullScreenable: boolean
  alwaysOnTop: boolean
  skipTaskbar: boolean
  hasShadow: boolean
  opacity: number
  backgroundColor: string
  minimumSize: Size
  /** Where the system's own close and minimise buttons stand. */
  buttonPosition: { x: number; y: number }
}

/** A close that a listener can prevent. */
export interface CloseRequest {
  hold(): void
  readonly isHeld: boolean
}

export interface WindowEvents {
  focus: []
  blur: []
  show: []
  hide: []
  minimize: []
  restore: []
  maximize: []
  unmaximize: []
  'enter-full-screen': []
  'leave-full-screen': []
  move: []
  resize: []
  resized: []
  close: [request: CloseRequest]
  closed: []
}

export interface PageEvents {
  'dom-ready': []
  loaded: []
  'load-failed': [code: number, description: string]
  /** The process that runs the page has ended. */
  gone: [reason: string]
}

export interface WindowPage extends PageHandle, Pick<EventEmitter<PageEvents>, 'on' | 'once' | 'off'> {
  /** True until a hidden window's page gets its first message. Don't wake it with news that a fresh page reads itself. */
  readonly isAsleep: boolean
  load(url: string): Promise<void>
  /** False when the page has stopped working: not even the shell gets an answer from it. */
  answersWithin(ms: number): Promise<boolean>
  setZoom(factor: number): void
  /** Has the system ask the user where it must; true when the page may listen. */
  askForMicrophone(): Promise<boolean>
  /** The paths of the `File` objects that the page holds as a list in a global variable. */
  localPaths(variable: string): Promise<string[]>
  /** Puts a local file into a global variable of the page, as a `File` whose bytes stay on the disk. */
  giveFile(variable: string, path: string): Promise<void>
  /** Lets the user drag files out of the window. */
  startDrag(files: string[], icon: string): void
}

export interface AppWindow extends EventEmitter<WindowEvents> {
  readonly id: number
  readonly page: WindowPage
  readonly looks: WindowLooks
  /** Shows the window, also a minimised one, and gives it the focus. */
  show(): void
  /** Shows the window and leaves the focus where it is. */
  showInactive(): void
  hide(): void
  minimize(): void
  restore(): void
  maximize(): void
  unmaximize(): void
  setFullScreen(isFull: boolean): void
  focus(): void
  moveTop(): void
  isVisible(): boolean
  isMinimized(): boolean
  isMaximized(): boolean
  isFullScreen(): boolean
  isFocused(): boolean
  isDestroyed(): boolean
  getBounds(): Bounds
  setBounds(bounds: Partial<Bounds>): void
  getContentSize(): Size
  setContentSize(size: Size): void
  setLooks(looks: Partial<WindowLooks>): void
  /** Lays the program's loading page over the window until `uncover`. */
  cover(html: string): void
  uncover(): void
  /** Asks the window to close; listeners of "close" may prevent it. */
  close(): void
  /** Closes at once and asks nobody. */
  destroy(): void
}

/** Opens windows. The shell registers itself as this when it starts. */
export interface WindowMaker {
  open(options: WindowOptions): AppWindow
  all(): AppWindow[]
}

/** Tells of every window, also of those that a page opened by itself. */
export const windowsOpened = new EventEmitter<{ opened: [window: AppWindow] }>()

let maker: WindowMaker | undefined

export function setWindowMaker(other: WindowMaker) {
  maker = other
}

export function openWindow(options: WindowOptions): AppWindow {
  if (!maker) throw new Error('No window can be opened before the shell has started')
  return maker.open(options)
}

export const allWindows = (): AppWindow[] => maker?.all() ?? []

/** The address of one of the program's own pages, with its route. */
export const OWN_ORIGIN = 'http://tolvane.localhost'
export const pageUrl = (file: string, route = '') => `${OWN_ORIGIN}/${file}${route && `#/${route}`}`
