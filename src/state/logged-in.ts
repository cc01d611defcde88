/** Whether somebody is logged in, in either build. Screens of the web build ask this in place of `isLogin`. */
import { isWeb } from '@/base/common/build'
import { isLogin } from '@/base/common/user'
import { useCommonStore } from './common-store'

/** A login on the web site is known by its cookies alone: the store has it, `Storage` doesn't. */
export const hasAccount = () => isLogin() || (isWeb && Boolean(useCommonStore().userInfo.token))
