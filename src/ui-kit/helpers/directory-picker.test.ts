/*
 * Runs the directory picker against a played main process: what the picker sends lands in a list,
 * and the test answers on the file channels as the dialog would. The paths that reach the
 * callbacks show which request was still waiting.
 */
import { afterEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import { FILE_MESSAGE_ENUM } from '@/base/common/app-channels'
import { connectShell } from '@/platform/channels'
import { encode } from '@/platform/common/wire'
import { hasPathEndingSlash, useDirectoryPicker } from './directory-picker'

/** Plays the main process: what it was sent, and a way to send the page something. */
function startShell() {
  const posted: string[] = []
  let toPage: (text: string) => void = () => {}
  connectShell({ post: (text) => posted.push(text), receive: (listener) => (toPage = listener), ask: () => '' })
  return { posted, tell: (channel: string, ...args: unknown[]) => toPage(encode({ channel, args })) }
}

afterEach(() => connectShell(undefined))

test('a cancelled dialog calls nobody, also not with the path of a later one', () => {
  const { posted, tell } = startShell()
  // The scope gives the picker's `onScopeDispose` something to register with outside a component.
  const { openDirectory } = effectScope().run(useDirectoryPicker)!
  const chosen: string[] = []

  openDirectory('store', (path) => chosen.push(`first ${path}`))
  expect(posted[0]).toContain('openDirectory')
  // Without paths this means cancelled, so the first request stops listening.
  tell(FILE_MESSAGE_ENUM.FILE_CANCEL)

  openDirectory('add', (path) => chosen.push(`second ${path}`))
  tell(FILE_MESSAGE_ENUM.SELECTED_ITEM, 'D:\\music')
  // This message also follows a choice, then with the paths; by now the second request has stopped
  // listening, so its callback ran once.
  tell(FILE_MESSAGE_ENUM.FILE_CANCEL, ['D:\\music'])
  expect(chosen).toEqual(['second D:\\music'])
})

test('a path may end with the separator of either system', () => {
  expect(['C:\\a\\', '/a/', '/a'].map(hasPathEndingSlash)).toEqual([true, true, false])
})
