/** The page's token for the cloud disk's file servers. The web build extends it in time, so that addresses keep working. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { storedLogin } from '@/base/common/user'
import { cloudDiskApi } from './cloud-disk-api'
import { fileSettings } from './file-settings'

const CHECK_EVERY_MS = 10_000
const RENEW_BEFORE_MS = 300_000

/** What `getOnceStsToken` resolves with in place of a token. */
export const NO_TOKEN = '获取令牌失败!'

let cached = { stsToken: '', stsRemaining: 0, createTime: 0 }

/** A login on the web site is known by its cookies alone, and has no stored record. */
export const getOpenId = async () => storedLogin()?.openId ?? fileSettings().openId()

export async function getStsToken(): Promise<string> {
  if (Date.now() - cached.createTime < cached.stsRemaining) return cached.stsToken
  const data = (await cloudDiskApi.getStsToken({ tokenType: 1 }))?.data
  if (!data) throw new Error(NO_TOKEN)
  cached = { stsToken: data.stsToken, stsRemaining: data.stsRemaining, createTime: Date.now() }
  return data.stsToken
}

export async function getOnceStsToken(): Promise<string> {
  const reply = await cloudDiskApi.getStsToken({ tokenType: 2 })
  return (reply?.code === 0 && reply.data?.stsToken) || NO_TOKEN
}

async function renewIfDue() {
  const now = Date.now()
  const { stsToken, stsRemaining, createTime } = cached
  if (!stsToken || now - createTime <= stsRemaining - RENEW_BEFORE_MS) return
  const data = (await cloudDiskApi.deferStsToken({ stsToken }))?.data
  if (data) cached = { stsToken, stsRemaining: data.remaining, createTime: now }
  else await getStsToken()
}

function checkLater() {
  setTimeout(async () => {
    await renewIfDue().catch((error: unknown) => commonLog(`The cloud disk's token was not renewed: ${error}`, 'error'))
    checkLater()
  }, CHECK_EVERY_MS)
}

if (isWeb) checkLater()
