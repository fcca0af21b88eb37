/** What users read when a request brought no reply. */
export const requestFaults = {
  status: '服务器错误，请稍后重试',
  lost: '无法连接服务器，请检查网络后重试',
  late: '服务器响应超时，请稍后重试',
  garbled: '服务器返回的内容无法识别，请稍后重试',
  stopped: '请求已取消',
}

/** Too large a body, address or header. The platform server itself answers in words. */
const tooLarge = [413, 414, 431]

/** For an answer with an error status. */
export const statusFault = (status: number): string =>
  tooLarge.includes(status) ? '文件或内容太大，途中的服务器不接收，请联系管理员' : requestFaults.status
