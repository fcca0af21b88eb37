import { operation, refuse, required, text } from '../core/operation'
import { sendMessage } from '../flows/news'
import { allowedForm, allowedModel } from '../forms/forms'
import { tableOf } from '../records/model'

export const forwardingOperations = [
  operation(
    'sysrun_savecirculate',
    { fields: { to: required, formid: required, keyid: required, vo: text, memo: required }, right: 'user' },
    ({ to, formid, keyid, vo, memo }, { db, user, now }) => {
      const form = allowedForm(formid, user)
      const model = allowedModel(vo || (form.models[0] ?? refuse('当前窗口不存在数据模型')), user)
      const { name } =
        db.one<{ name: string }>(
          `select "${model.key}" as name from ${tableOf(model)} where keyid = ?`,
          keyid,
        ) ?? refuse(`这张${model.title}已被删除`)
      const people = db.all<{ code: string }>(
        'select code from people where code in (select value from json_each(?))',
        JSON.stringify(to.split(',')),
      )
      if (!people.length) refuse('请选择转发人')
      const address = `#/show?${new URLSearchParams({ formid, key: keyid }).toString()}`
      const body = `${user.name}转发了${model.title} ${name}：${memo}`
      db.transaction(() => {
        for (const { code } of people) sendMessage(db, now, { person: code, title: '转发', body, address })
      })
    },
  ),
]
