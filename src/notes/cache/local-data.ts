/** `localData`: the page's one cache of the notebooks, notes, tags and resources that the user works on. */
import { isWeb } from '@/base/common/build'
import type { LocalDataCommon } from './local-data-common'
import { LocalDataPC } from './local-data-pc'
import { LocalDataWeb } from './local-data-web'

export const localData: LocalDataCommon = isWeb ? new LocalDataWeb() : new LocalDataPC()
