/*
 * Checks the broker's rules for repeated subscriptions, failing subscribers and wrong
 * unsubscriptions, and one tip that is published through it. All tests share one topic and the one
 * broker of the module, so its list is emptied after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { CommonMsgTips, PubSub, QuorSyncSubscribeModule } from './topics'

const topic = QuorSyncSubscribeModule.QUOR_SYNC_GLOGAL_MESSAGE
const message = { cmd: 'CLOSE_TIPS_COMMON' }

afterEach(() => PubSub.list.clear())

test('a function that subscribed twice is called twice, and after one unsubscription once', () => {
  const hear = vi.fn()
  const stop = PubSub.subscribe(topic, hear)
  PubSub.subscribe(topic, hear)
  PubSub.publish(topic, message)
  expect(hear).toHaveBeenCalledTimes(2)
  // Removes one entry of the function, so the other still hears the next message: two calls and
  // one make three.
  stop()
  PubSub.publish(topic, message)
  expect(hear).toHaveBeenCalledTimes(3)
})

test('a failing subscriber ends the delivery, and changes made meanwhile count from the next one', () => {
  const late = vi.fn()
  const stop = PubSub.subscribe(topic, () => {
    // Subscribing and unsubscribing put a new array in the list, while the running delivery goes
    // on over the old one. So `late` hears nothing yet.
    PubSub.subscribe(topic, late)
    stop()
    throw new Error('failed')
  })
  const second = vi.fn()
  PubSub.subscribe(topic, second)
  expect(() => PubSub.publish(topic, message)).toThrow('failed')
  expect([second, late].map((hear) => hear.mock.calls.length)).toEqual([0, 0])
  // The failing subscriber has removed itself before it threw, so this delivery reaches both of
  // the others.
  PubSub.publish(topic, message)
  expect([second, late].map((hear) => hear.mock.calls.length)).toEqual([1, 1])
})

test('unsubscribing what is not subscribed fails and changes nothing', () => {
  expect(() => PubSub.unsubscribe(topic)).toThrow('不存在该topic监听')
  const hear = vi.fn()
  PubSub.subscribe(topic, hear)
  // The error comes before the list is touched, so `hear` stays subscribed.
  expect(() => PubSub.unsubscribe(topic, () => {})).toThrow('要移除的事件不存在')
  PubSub.publish(topic, message)
  expect(hear).toHaveBeenCalledOnce()
})

test('the quit tip carries its task to every subscriber', () => {
  const hear = vi.fn()
  PubSub.subscribe(topic, hear)
  CommonMsgTips.quitAppTips({ name: 'upload' })
  expect(hear).toHaveBeenCalledWith({ cmd: 'QUIT_TIPS', exdata: { name: 'upload' } })
})
