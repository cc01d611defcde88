/*
 * Tests the shared and limited ping with prepared answers to the ping command, the first of which
 * also records the addresses asked for.
 */
import { expect, test } from 'vitest'
import { answerCommand } from '@/platform/main/recorded-commands'
import { ping } from './ping'

test('questions about one address share a ping, and only a few run at a time', async () => {
  const pinged: string[] = []
  const forget = answerCommand('ping', (args) => {
    pinged.push(args.at(-1)!)
    return ''
  })
  // Ten addresses are asked for twice each. The first eight take 16 questions and fill the limit,
  // so the last 4 are rejected.
  const answers = await Promise.allSettled(Array.from({ length: 20 }, (_, at) => ping(`10.0.0.${at >> 1}`)))
  expect(pinged).toEqual(Array.from({ length: 8 }, (_, at) => `10.0.0.${at}`))
  expect(answers.filter(({ status }) => status === 'rejected')).toHaveLength(4)
  forget()
})

test('without a ping program, a port that refuses is answer enough', async () => {
  const missing = Object.assign(new Error('spawn ping ENOENT'), { code: 'ENOENT' })
  const forget = answerCommand('ping', missing)
  await expect(ping('127.0.0.1')).resolves.toBeUndefined()
  forget()
})
