import { readFile } from 'node:fs/promises'
import { unescape } from 'node:querystring'
import { Readable } from 'node:stream'
import { companyOf } from '../company/company'
import { longText, operation, text, type CallContext } from '../core/operation'
import { fetchPicture, type Picture } from '../outside/fetch'
import { keepFile, ownerOf, storeOf, uploadFields } from './index'
import { checkWriter } from './owners'

/** Pictures that a phone has handed to its messaging platform, which keeps them for us. */
export const pictureOperations = [
  operation(
    'sysrun_savewxfile',
    {
      fields: { ...uploadFields, mediaid: text, imgurl: longText },
      right: 'user',
      changes: 'once',
      plain: true,
    },
    async ({ imgurl, ...address }, context) => {
      const owner = ownerOf(address, context)
      checkWriter(context.db, context.user, owner)
      const { format, body } = await pictureAt(unescape(imgurl), context)
      const received = await storeOf(context).receive(Readable.from([body]))
      return [await keepFile(context, { owner, received, name: `照片.${format}`, kind: address.atttype })]
    },
  ),
]

/** DingTalk tells an address. WeChat's servers can't be reached from here: a sample stands for what they keep. */
async function pictureAt(address: string, { db, settings }: CallContext): Promise<Picture> {
  if (URL.canParse(address)) return fetchPicture(new URL(address), { hosts: settings.relayHosts })
  return { format: 'png', body: await readFile(companyOf(db).folder.find('photo.png') ?? '') }
}
