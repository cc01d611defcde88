/** Follows the adb server's list of attached devices and tells each change. */
import type { Socket } from 'node:net'
import { readCounted } from '@/protocol/main/counted-fields'

export interface AdbDevice {
  id: string
  /** adb's state: "device" when it is attached and authorised. */
  type: string
}

export interface DeviceListener {
  added(device: AdbDevice): void
  changed(device: AdbDevice): void
  removed(id: string): void
  ended(): void
  /** The server has gone, or was killed. */
  failed(error: Error): void
}

export interface DeviceTracker {
  /** Ends the tracking without a failure. */
  end(): void
}

export function readDevices(text: string): AdbDevice[] {
  return text
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [id = '', type = ''] = line.split('\t')
      return { id, type }
    })
}

export function followDevices(socket: Socket, listener: DeviceListener): DeviceTracker {
  let isWanted = true
  const known = new Map<string, string>()

  function compare(devices: AdbDevice[]) {
    const ids = new Set(devices.map(({ id }) => id))
    for (const id of known.keys()) if (!ids.has(id) && known.delete(id)) listener.removed(id)
    for (const device of devices) {
      const before = known.get(device.id)
      known.set(device.id, device.type)
      if (before === undefined) listener.added(device)
      else if (before !== device.type) listener.changed(device)
    }
  }

  async function follow() {
    for (;;) {
      const list = await readCounted(socket)
      if (list === undefined) break
      compare(readDevices(list))
    }
    socket.destroy()
    listener.ended()
    if (isWanted) listener.failed(new Error('The adb server has closed the connection'))
  }

  void follow()
  return {
    end() {
      isWanted = false
      socket.destroy()
    },
  }
}
