/** What pages may call of the common database, as the bridge method "runDataBaseMethod". */
import { CommonDataBaseDao } from './common-database'
import { databaseOperations, runDataBaseMethod, type Reply } from './database-operations'
import type { DatabaseCall } from '../common/database-calls'

const operations = databaseOperations(
  () => CommonDataBaseDao.getInstance(),
  [
    'getUserInfo',
    'setUserInfo',
    'initUserTable',
    'logOut',
    'initAppConfig',
    'getAppConfig',
    'updateAppConfig',
    'getHomeFunSort',
    'saveHomeFunSort',
  ],
)

export const runCommonDataBaseMethod = (call: DatabaseCall, reply: Reply) =>
  runDataBaseMethod(() => operations, __log)(call, reply)
