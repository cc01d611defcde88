/** What can be asked of a running connect service on the control line. */
import type { Commands } from '../control-route.ts'
import { serviceAnswers } from './answers.ts'
import type { StandInConnectService } from './service.ts'

function answerNamed(name: string) {
  const answer = Object.entries(serviceAnswers).find(([known]) => known === name)?.[1]
  if (answer === undefined) throw new Error(`Answers: ${Object.keys(serviceAnswers).join(', ')}`)
  return answer
}

export function connectServiceCommands(service: StandInConnectService): Commands {
  const { phones } = service
  const endRequest = (answer: Parameters<typeof phones.answer>[0]) => {
    if (!phones.answer(answer)) throw new Error('No phone is being asked')
  }
  return {
    /** `tell connectSSDP busy`: the next request with the event gets that answer. */
    tell: (event = '', name = '') => service.tell(event, answerNamed(name)),
    slow: (ms = '3000') => void (service.delay = Number(ms)),
    normal: () => {
      service.delay = 0
      phones.asksUser = false
    },

    /** A phone is held to the computer's NFC tag; by its name or id when there are several. */
    tap: (phone) => service.tap(phone),
    /** A device at the cable is connected by the service; its user has to allow that. `pad` for a tablet. */
    cable: (deviceType) => service.connectByCable(deviceType),
    /** From now on a phone's user is asked before it is linked, and answers with one of the next two. */
    ask: () => void (phones.asksUser = true),
    accept: () => endRequest({ error: 0 }),
    refuse: (name = 'refused') => endRequest(answerNamed(name) as { error: number }),

    /** `adapter ble_enable false`. */
    adapter: (name = '', value = '') => {
      if (!(name in service.adapters)) throw new Error(`Facts: ${Object.keys(service.adapters).join(', ')}`)
      service.adapters[name] = typeof service.adapters[name] === 'string' ? value : JSON.parse(value)
    },
    /** Ends the link that is held to a phone of the account, and takes it up again. */
    unlink: (id = '') => void phones.dropped.add(id),
    relink: (id = '') => void phones.dropped.delete(id),

    stop: () => service.stop(),
    start: () => service.start(),
    state: () => ({
      found: phones.foundDevices(),
      ofAccount: service.accountDevices(),
      requests: service.requests.slice(-20),
    }),
  }
}
