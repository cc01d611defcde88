/*
 * Records what `visible` holds inside each callback, which shows that `onOk` and `onCancel` run
 * before the value changes.
 */
import { expect, test } from 'vitest'
import { useDialogBase } from './dialog-base'

test('a dialog tells its owner before it opens or closes', async () => {
  const seen: [string, boolean][] = []
  const { visible, open, close } = useDialogBase({
    onOk: () => seen.push(['ok', visible.value]),
    onCancel: () => seen.push(['cancel', visible.value]),
  })
  await open()
  await close()
  // Still false on opening, still true on closing.
  expect(seen).toEqual([
    ['ok', false],
    ['cancel', true],
  ])
  expect(visible.value).toBe(false)
})
