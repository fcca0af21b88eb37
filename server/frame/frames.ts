/*
 * Reads and saves the record of a main frame, kept as JSON under its key. Reading is open to
 * anybody unless it is meant for designing, saving needs administrators, and the stamp given by
 * either belongs to the same row.
 */
import { isOn } from '../../common/design'
import { operation, record, refuse, reply, required, text } from '../core/operation'
import { mayUse } from '../core/rights'
import { noticeOf, oneAfterAnother } from '../core/said'
import { saveShared, stamped, stampOf } from '../core/stamps'
import { refuseStranger } from '../rights/forms'
import { lostPage } from './menu-pages'

const frameRow = (key: string) => ({ table: 'main_frames', key: { key } })

export const frameOperations = [
  // Asked before the sign-in too: the record says where that is.
  operation(
    'vue_getmainform',
    { fields: { key: required, design: text }, right: 'open' },
    ({ key, design }, { db, user }) => {
      // Who could not save it is told before drawing.
      if (design && !mayUse(user, 'admin')) {
        // Without a sign-in the refusal is that for strangers; the one below is for people who are
        // signed in but lack the right.
        if (!user) refuseStranger()
        refuse('没有使用这项功能的权限')
      }
      const found = db.one<{ config: string }>('select config from main_frames where key = ?', key)
      const result = found ? (JSON.parse(found.config) as Record<string, unknown>) : ''
      return reply({ result, stamp: stampOf(db, frameRow(key)) })
    },
  ),
  operation(
    'vue_savemainform',
    { fields: { key: required, config: record, ...stamped }, right: 'admin', changes: 'again' },
    ({ key, config, ...sent }, context) => {
      const { homeurl, hidehomepage, loginurl } = config
      // A hidden home page leads nobody astray, so its address isn't looked up.
      const lost = isOn(hidehomepage) ? [] : lostPage(context.db, String(homeurl ?? ''))
      const stamp = saveShared(frameRow(key), { config: JSON.stringify(config) }, sent, context)
      // An empty login address is told, while a config that has none at all passes. These notices
      // come after the save and don't prevent it.
      const told = loginurl === '' ? [...lost, '没有登录路由地址，退出后不能再登录'] : lost
      return reply({ stamp, ...noticeOf(oneAfterAnother(told)) })
    },
  ),
]
