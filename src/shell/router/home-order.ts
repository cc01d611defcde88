/** The order of the modules that the account keeps on the server. The web build opens with the first of them. */
import { ApiBase } from '@/data/api-base'
import { apiModuleEnum } from '@/data/common/database-calls'

/** In the web build the notes' gateway is reached through the page's own host. */
const api = new ApiBase('note-api')
api.module = apiModuleEnum.FRAMEWORK_MODULE

/** A JSON array of routes without their "/". Undefined when none was ever saved. */
export const getHomeFunSort = () =>
  api.requestBranch<string | null | undefined>({
    url: '/account/getHomeFunSort',
    method: 'post',
    data: {},
    sync: true,
    syncName: 'getHomeFunSort',
  })

/** @public */
export const saveHomeFunSort = (funSort: string[]) =>
  api.requestBranch({
    url: '/account/saveHomeFunSort',
    method: 'post',
    data: { funSort },
    sync: true,
    syncName: 'saveHomeFunSort',
  })
