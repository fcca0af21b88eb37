/** A start that cannot go on, said to the operator in one line. */
export class StartFailure extends Error {}

const reasons: Record<string, string> = {
  EADDRINUSE: 'The port is in use: choose another one with PORT, such as PORT=8090 npm start',
  ERR_SOCKET_BAD_PORT: 'PORT must be a port, a number up to 65535',
  SQLITE_BUSY: 'Another program is using the database: try again when it has ended',
  EACCES: 'This user may not use the data folder or the port: choose others with DATA_DIR and PORT',
}

/** What the operator can do about it; nothing for a fault of the program. */
export function reasonOf(error: unknown): string | undefined {
  const { code = '', message } = error as NodeJS.ErrnoException
  return error instanceof StartFailure ? message : reasons[code]
}
