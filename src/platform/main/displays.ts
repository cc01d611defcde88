/** The primary display: its work area, its scale, and changes of either. */
import { EventEmitter } from 'node:events'
import type { Bounds } from './windows'

export interface Display {
  workArea: Bounds
  scaleFactor: number
}

class Displays extends EventEmitter<{ changed: [] }> {
  /** Known once the shell is ready. */
  primary: Display = { workArea: { x: 0, y: 0, width: 1440, height: 900 }, scaleFactor: 1 }

  /** Called by the shell with what the system reports, and by tests. */
  report(display: Display) {
    if (JSON.stringify(display) === JSON.stringify(this.primary)) return
    this.primary = display
    this.emit('changed')
  }
}

export const displays = new Displays()
