import { join } from 'node:path'
import dayjs from 'dayjs'
import type { CallContext } from '../core/operation'
import { operation, refuse, reply, required, text } from '../core/operation'
import { sendFile } from './download'
import { readUpload, type UploadForm } from './form'
import { fileStore, type FileStore } from './store'

const largestCount = 1600

const storeOf = ({ settings }: CallContext): FileStore => fileStore(join(settings.dataFolder, 'files'))

export const fileOperations = [
  operation(
    'sysrun_savefile',
    {
      fields: { key: text, vo: text, field: text, attclass: text, atttype: text },
      right: 'user',
      plain: true,
    },
    async (address, context) => {
      const { db, user, now } = context
      const owner = {
        key: decode(address.key, 'key', context),
        model: decode(address.vo, 'vo', context),
        field: decode(address.field, 'field', context),
        attachmentClass: decode(address.attclass, 'attclass', context),
      }
      const store = storeOf(context)
      await store.sweep(now)
      const form = await readUpload(context.parts, store)
      const name = form.values.get('filename') || form.partName || '未命名'
      const whole = form.values.has('chunks') ? await joinPiece(form, user.code, store) : form.received
      if (whole === undefined) return reply({ result: [] })

      const { id, storedName, size } = await store.keep(whole, name)
      db.run(
        `insert into files (id, stored_name, name, size, model, record_key, field, class, kind, maker, created)
         values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        id,
        storedName,
        name,
        size,
        owner.model,
        owner.key,
        owner.field,
        owner.attachmentClass,
        form.values.get('atttype') || address.atttype,
        user.code,
        now.toISOString(),
      )
      return [
        {
          filename: storedName,
          fileid: id,
          url: `sysplat/dataget/data.ashx?type=GetAttFile&fileid=${id}`,
          downloadurl: `sysplat/dataget/data.ashx?type=attachmentdownload&key=${id}`,
          makername: user.name,
          ddate: dayjs(now).format('YYYY-MM-DD HH:mm:ss'),
        },
      ]
    },
  ),
  operation(
    'GetAttFile',
    { fields: { fileid: required }, right: 'user', plain: true, page: true },
    ({ fileid }, context) => send(fileid, context, 'inline'),
  ),
  operation(
    'attachmentdownload',
    { fields: { key: required }, right: 'user', plain: true, page: true },
    ({ key }, context) => send(key, context, 'attachment'),
  ),
]

function decode(value: string, name: string, { cipher }: CallContext): string {
  // The phone app leaves the "+" of an encoded text as it is, which reads as a blank.
  return value && (cipher.decode(value.replaceAll(' ', '+')) || refuse(`参数 ${name} 无法解码`))
}

async function joinPiece({ received, values }: UploadForm, person: string, store: FileStore) {
  const count = Number(values.get('chunks'))
  const index = Number(values.get('chunk') || NaN)
  const upload = values.get('guid')
  const counted = Number.isInteger(count) && count <= largestCount && Number.isInteger(index)
  if (!upload || !counted || index < 0 || index >= count) {
    await store.drop(received)
    return refuse('分块信息无效')
  }
  // Nobody adds to somebody else's file.
  return store.join({ received, upload: `${person} ${upload}`, index, count })
}

function send(id: string, context: CallContext, disposition: 'inline' | 'attachment') {
  const file = context.db.one<{ stored_name: string; name: string }>(
    'select stored_name, name from files where id = ?',
    id,
  )
  return sendFile(file && storeOf(context).pathOf(file.stored_name), file?.name ?? '', disposition)
}
