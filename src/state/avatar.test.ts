import { expect, test } from 'vitest'
import { pathOfAddress } from '@/platform/common/local-address'
import { avatarAddress } from './avatar'

test.each(['/Users/ann/avatar.png', '/Users/c#/100%25 sure?/avatar.png'])('the avatar at %s is found', (path) => {
  expect(pathOfAddress(avatarAddress(path), false)).toBe(path)
})
