import { expect, test, vi } from 'vitest'
import { invoke } from '@/platform/channels'
import { UpgradeManager } from './upgrade-manager'

vi.mock('@/platform/channels', async (original) => ({ ...(await original<object>()), invoke: vi.fn() }))

test('a failed installation over USB rejects, a failed upload does not', async () => {
  vi.mocked(invoke).mockRejectedValue(new Error('device offline'))
  const manager = UpgradeManager.getInstance()
  await expect(manager.UsbInstallApk('serial', '/app.apk')).rejects.toThrow('installApk failed')
  await expect(manager.NetInstallApk('/app.apk', 'http://phone')).resolves.toBeUndefined()
})
