/*
 * Feeds hand-made wheel turns with chosen time stamps to a fresh stepper in each test and checks
 * which of them make a step.
 */
import { expect, test } from 'vitest'
import { createWheelSteps } from './wheel-steps'

test('a slow wheel steps with every notch, a fast one after a distance', () => {
  const steps = createWheelSteps()
  const turn = (timeStamp: number) => steps({ deltaY: 100, wheelDelta: -120, timeStamp })
  expect([0, 50, 100].map(turn)).toEqual([true, true, true])
  // From 120 - 960 on: eleven more notches reach 480, then four from 0.
  const run = Array.from({ length: 16 }, (_, notch) => turn(110 + notch * 10))
  expect(run.flatMap((isStep, notch) => (isStep ? [notch + 1] : []))).toEqual([11, 15])
})

test('without the legacy distance the vertical one counts', () => {
  const steps = createWheelSteps()
  // The first turn leaves 1000 - 960 = 40, so the second reaches 1040, past 480.
  expect([0, 10, 20].map((timeStamp) => steps({ deltaY: -1000, timeStamp }))).toEqual([true, true, true])
})
