import { expect, test } from 'vitest'
import { loginRecord } from './account'

test("the login page's values become the login record; what is missing is left out", () => {
  const values = ['open-id', 'token', 'device', 'region', 'checksum', 'cloud-id', 'csrf', 'ignored']
  expect(loginRecord(values)).toEqual({
    quor_account_cookie_pexo_openid: 'open-id',
    quor_account_cookie_pexo_quortoken: 'token',
    openId: 'open-id',
    token: 'token',
    quor_account_cookie_pexo_deviceid: 'device',
    quor_account_cookie_pexo_regioncode: 'region',
    quor_account_cookie_cloud_checksum: 'checksum',
    quor_account_cookie_cloud_openid: 'cloud-id',
    quor_yun_csrftoken: 'csrf',
  })
  expect(Object.keys(loginRecord(['', 'token']))).toHaveLength(4)
})
