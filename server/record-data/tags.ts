/*
 * Lists, attaches and removes the tags of a record, and offers those that the company has for a
 * class. A tag is found by target, record key and code. Saving copies its name and style into the
 * row, so a record's tags are read without the company's list. Operations on a record's tags pass
 * checkTarget before they touch the table.
 */
import { say } from '../../common/sentence'
import { companyOf } from '../company/company'
import { operation, record, refuse, refuseUnknown, required, text } from '../core/operation'
import { checkQuota, countWritten, type Quota } from '../core/quota'
import { insertRow } from '../core/rows'
import { checkTarget, targetFields } from './target'

/** Of all people: everybody sees them, and may delete them. */
export const quota: Quota = {
  title: say`这里的标签`,
  column: 'name',
  most: 200,
  megabytes: 1,
  advice: say`请先删除不用的标签`,
}

/** They keep no answer for a repeat: it does no harm, and somebody else may have undone the first meanwhile. */
export const tagOperations = [
  operation(
    'sysrun_getdatatag',
    { fields: targetFields, right: 'user' },
    ({ target, keyid }, { db, user }) => {
      checkTarget(target, keyid, { db, user })
      // The order of rowid shows tags as they were attached, and the new column names give them
      // the shape of the offered ones.
      return db.all(
        `select code as ctagcode, name as ctagname, style as ctagstyle from record_tags
         where target = ? and record_key = ? order by rowid`,
        target,
        keyid,
      )
    },
  ),
  operation(
    'sysrun_getdataitems',
    { fields: { classcode: required }, right: 'user' },
    ({ classcode }, { db }) => companyOf(db).tags.get(classcode) ?? refuseUnknown('标签分类', classcode),
  ),
  operation(
    'sysrun_savedatatag',
    { fields: { data: record }, right: 'user', changes: 'again' },
    ({ data }, { db, user, now }) => {
      // The variables follow the order of the field names. A value that is not text counts as
      // empty.
      const [target = '', key = '', code = '', name = '', style = ''] = [
        'ctarget',
        'ckeyid',
        'ctagcode',
        'ctagname',
        'ctagstyle',
      ].map((name) => (typeof data[name] === 'string' ? text(data[name], name) : ''))
      if (!target || !key || !code) refuse('标签不完整')
      checkTarget(target, key, { db, user })
      const isKnown = db.has(
        'select 1 from record_tags where target = ? and record_key = ? and code = ?',
        ...[target, key, code],
      )
      // Leaving before the quota lets a repeat succeed on a full record. The name and style stored
      // first stay.
      if (isKnown) return
      // The limit is for the tags of this record, whoever attached them, while countWritten below
      // counts for the user.
      checkQuota(db, quota, name, {
        text: 'record_tags where target = ? and record_key = ?',
        values: [target, key],
      })
      countWritten(user.code, now, Buffer.byteLength(target + key + code + name + style))
      insertRow(db, 'record_tags', { target, record_key: key, code, name, style })
    },
  ),
  operation(
    'sysrun_deldatatag',
    { fields: { ...targetFields, tagcode: required }, right: 'user', changes: 'again' },
    ({ target, keyid, tagcode }, { db, user }) => {
      checkTarget(target, keyid, { db, user })
      // A tag that is already gone deletes no row and is no error, so the request can be repeated.
      db.run(
        'delete from record_tags where target = ? and record_key = ? and code = ?',
        target,
        keyid,
        tagcode,
      )
    },
  ),
]
