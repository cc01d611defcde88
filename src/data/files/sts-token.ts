/** The page's token for the cloud disk's file servers. The web build extends it in time, so that addresses keep working. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { storedLogin } from '@/base/common/user'
import { eventBus } from '@/base/event-bus'
import { cloudDiskApi } from './cloud-disk-api'
import { fileSettings } from './file-settings'

const CHECK_EVERY_MS = 10_000
const RENEW_BEFORE_MS = 300_000

/** What `getOnceStsToken` resolves with in place of a token. */
export const NO_TOKEN = '获取令牌失败!'

/** The time stands still in the one when the computer's clock is set back, and in the other while the computer sleeps. */
const clocks = () => [Date.now(), performance.now()] as const

const noToken = () => ({ stsToken: '', stsRemaining: 0, createTime: clocks() })
let cached = noToken()

/** The token may be another account's, which is or was signed in to the browser. */
let isDoubtful = false
eventBus.on('others-login-found', () => (isDoubtful = true))
eventBus.on('own-login-found', () => {
  if (isDoubtful) cached = noToken()
  isDoubtful = false
})

const age = () => Math.max(...clocks().map((now, at) => now - cached.createTime[at]!))

/** A login on the web site is known by its cookies alone, and has no stored record. */
export const getOpenId = async () => storedLogin()?.openId ?? fileSettings().openId()

export async function getStsToken(): Promise<string> {
  if (age() < cached.stsRemaining) return cached.stsToken
  const createTime = clocks()
  const data = (await cloudDiskApi.getStsToken({ tokenType: 1 }))?.data
  if (!data) throw new Error(NO_TOKEN)
  cached = { stsToken: data.stsToken, stsRemaining: data.stsRemaining, createTime }
  return data.stsToken
}

export async function getOnceStsToken(): Promise<string> {
  const reply = await cloudDiskApi.getStsToken({ tokenType: 2 })
  return (reply?.code === 0 && reply.data?.stsToken) || NO_TOKEN
}

async function renewIfDue() {
  const { stsToken, stsRemaining } = cached
  if (!stsToken || age() <= stsRemaining - RENEW_BEFORE_MS) return
  const createTime = clocks()
  const data = (await cloudDiskApi.deferStsToken({ stsToken }))?.data
  if (data) cached = { stsToken, stsRemaining: data.remaining, createTime }
  else await getStsToken()
}

function checkLater() {
  setTimeout(async () => {
    await renewIfDue().catch((error: unknown) => commonLog(`The cloud disk's token was not renewed: ${error}`, 'error'))
    checkLater()
  }, CHECK_EVERY_MS)
}

if (isWeb) checkLater()
