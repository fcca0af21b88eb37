const reasons = {
  status: '服务器错误，请稍后重试',
  lost: '无法连接服务器，请检查网络后重试',
  late: '服务器响应超时，请稍后重试',
  stopped: '请求已取消',
}

/** No usable answer came: the connection was lost, the time ran out, or the server answered with an error status. */
export class TransportError extends Error {
  constructor(
    readonly reason: keyof typeof reasons,
    readonly status?: number,
  ) {
    super(reasons[reason] + (status ? ` (${status})` : ''))
  }
}

/** What a user reads when a request, or the work around it, failed. */
export function failureText(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
