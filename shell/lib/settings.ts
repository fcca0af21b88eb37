/**
 * What a deployment tells the app. In a browser the platform server hands it out as `/zolva/settings.js`; an app
 * package brings the file along: `settings.sample.js` shows what it may hold.
 */
interface AppSettings {
  /** The key of the value encoding, shared with the server: a text of 32 characters. */
  encodingKey?: string
  phone?: {
    demoServer?: string
    /** Invoice recognition. */
    invoiceUrl?: string
    invoiceToken?: string
    agreementUrl?: string
    policyUrl?: string
    pushChannel?: string
    /** Hosts beside the platform server whose pages get the user's sign-in token. */
    trustedWebHosts?: string[]
  }
}

const given = (globalThis as { zolvaSettings?: AppSettings }).zolvaSettings ?? {}

export const encodingKey = given.encodingKey ?? ''

export const settings = {
  demoServer: '',
  invoiceUrl: '',
  invoiceToken: '',
  // Without these the app shows pages that come with it.
  agreementUrl: '',
  policyUrl: '',
  pushChannel: '',
  trustedWebHosts: [] as string[],
  ...given.phone,
}
