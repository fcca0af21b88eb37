import { createCipher } from '@common/encoding'
import { encodingKey } from './settings'

/** Without the server's key nothing can be sent, and the first use says why. */
let cipher: ReturnType<typeof createCipher> | undefined
const theCipher = () => (cipher ??= createCipher(encodingKey))

export const encode = (value: unknown): string => theCipher().encode(value)
export const decode = (text: unknown): string => theCipher().decode(text)
