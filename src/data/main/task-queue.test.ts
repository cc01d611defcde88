/*
 * Records what the jobs of a TaskQueue do and compares the order, the outcomes and the context
 * they ran in. The jobs wait on real timers, so overlapping ones would mix up the steps.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { TaskQueue } from './task-queue'

test('jobs run in order, also those that come in later, whatever fails among them', async () => {
  const queue = new TaskQueue()
  const steps: unknown[] = []
  const job = (name: string, ms: number) => async () => {
    steps.push(`${name} begins`)
    await wait(ms)
    return name
  }
  const note = (...outcome: unknown[]) => void steps.push(outcome)
  // This call starts the idle queue, so it settles only after the last job, even the one its
  // callback adds.
  const allDone = queue.run(job('slow', 20), (name) => {
    note(name)
    void queue.run(job('late', 0), note)
    throw new Error('of the callback')
  })
  const failure = new Error('disk full')
  await queue.run(() => Promise.reject(failure), note)
  const awaited = queue.add(() => Promise.reject(failure))
  await queue.run(job('without a callback', 0))
  expect(steps).toEqual(['slow begins'])
  await expect(awaited).rejects.toBe(failure)
  await allDone
  // The late job was queued during the first callback, behind the three that were already waiting.
  const later = ['without a callback begins', 'late begins', ['late']]
  expect(steps).toEqual(['slow begins', ['slow'], [undefined, failure], ...later])
})

test("each job runs in its own caller's asynchronous context", async () => {
  const queue = new TaskQueue()
  const caller = new AsyncLocalStorage<string>()
  // The first call's loop also runs the second job, which without binding would answer "first".
  const asked = ['first', 'second'].map((name) =>
    caller.run(name, () =>
      queue.add(async () => {
        await wait(1)
        return caller.getStore()
      }),
    ),
  )
  expect(await Promise.all(asked)).toEqual(['first', 'second'])
})
