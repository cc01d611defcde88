/** The result of a write to a database. Callers in the main process and in pages compare its code. */
export enum DB_RESULT_CODE {
  DELETE_CODE = 'DELETE_CODE',
  UPDATE_CODE = 'UPDATE_CODE',
  SAVE_CODE = 'SAVE_CODE',
  PARAME_DEFECT = 'PARAME_DEFECT',
  SQL_ERROR_CODE = 'SQL_ERROR_CODE',
  SUCCESS_CODE = 'SUCCESS_CODE',
}

export enum DB_RESULT_MESSAGE {
  DELETE_CODE = '删除成功',
  UPDATE_CODE = '修改成功',
  SAVE_CODE = '保存成功',
  PARAME_DEFECT = '参数缺失',
  SQL_ERROR_CODE = '数据库操作异常',
  SUCCESS_CODE = '操作成功',
}

export interface WriteResult<T = []> {
  data: T
  code?: `${DB_RESULT_CODE}`
  message: string
}
