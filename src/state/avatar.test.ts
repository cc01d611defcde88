/*
 * Tests the avatar's download, its cancelling and its address, with downloads, files and program
 * facts mocked. The manager's abort controller and picture counter belong to the module, so they
 * carry over from test to test.
 */
import { expect, test, vi } from 'vitest'
import { pathOfAddress } from '@/platform/common/local-address'
import { avatarAddress, AvatarManager } from './avatar'

/**
 * `vi.mock` is moved above the imports, so its factory needs a mock that exists by then.
 */
const download = vi.hoisted(() => vi.fn<(url: string, path: string, signal: AbortSignal) => Promise<void>>())
vi.mock('@/data/files/folder-download', () => ({ downloadFile: download }))
vi.mock('@/platform/files', () => ({ exists: async () => true, remove: async () => {} }))
vi.mock('@/base/program', () => ({ programFacts: () => ({ appData: '/data', pathSeparator: '/' }) }))

test('a picture that is still on its way at the logout is given up', async () => {
  download.mockReturnValue(new Promise(() => {}))
  void AvatarManager.Download('https://pictures.example/ann.png')
  // The download starts only after some awaited imports; before that there is no call to inspect.
  await vi.waitFor(() => expect(download).toHaveBeenCalled())
  await AvatarManager.Delete()
  expect(download.mock.lastCall![2].aborted).toBe(true)
})

test('a picture that was downloaded anew has an address that the page has not shown yet', async () => {
  vi.useFakeTimers()
  download.mockResolvedValue()
  const before = avatarAddress('/ann.png')
  await AvatarManager.Download('https://pictures.example/ann.png')
  // The counter grows in a timer of 200 ms, which adds a query such as "?1" to the address.
  vi.advanceTimersByTime(200)
  expect(avatarAddress('/ann.png')).not.toBe(before)
  expect(pathOfAddress(avatarAddress('/ann.png'), false)).toBe('/ann.png')
  vi.useRealTimers()
})

// Unescaped, "#" and "?" would cut the path short, and "%25" would be decoded to "%".
test.each(['/Users/ann/avatar.png', '/Users/c#/100%25 sure?/avatar.png'])('the avatar at %s is found', (path) => {
  expect(pathOfAddress(avatarAddress(path), false)).toBe(path)
})
