/** Helper channels for tests that make devices: they record every call, and no program is behind them. */
import { vi } from 'vitest'
import { provideDeviceChannels, type HelperChannel, type MirrorChannel } from '../device/helper-channels'

const succeeds = () => vi.fn((..._args: unknown[]) => Promise.resolve<unknown>(undefined))

export class TestChannel implements HelperChannel {
  deviceId?: string
  runningStatus: HelperChannel['runningStatus'] = 'STARTED'
  on = vi.fn<HelperChannel['on']>(() => () => {})
  removeAllListeners = vi.fn()
  sendMsg = vi.fn()
  invoke = succeeds()
  registerRPC = vi.fn()
  removeRPC = vi.fn()
  open = succeeds()
}

export class TestMirrorChannel extends TestChannel implements MirrorChannel {
  connectionStatus: MirrorChannel['connectionStatus'] = 'DISCONNECTED'
  processAlive = false
  attach = vi.fn()
  detach = vi.fn()
  countRequest = vi.fn()
  close = succeeds()
  notifyRestore = vi.fn()
}

/** `overrides` replaces members of every device's mirroring channel. */
export function provideTestChannels(overrides: Partial<TestMirrorChannel> = {}) {
  provideDeviceChannels(() => ({
    quorScreenServer: Object.assign(new TestMirrorChannel(), overrides),
    xdfsPath: '',
  }))
}
