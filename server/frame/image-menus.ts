/*
 * Gives the picture and the areas of an image menu by its code, from the company's data, and
 * refuses a code that has none.
 */
import { say } from '../../common/sentence'
import { companyOf } from '../company/company'
import { operation, refuse, reply, required } from '../core/operation'

export const imageMenuOperations = [
  operation('sysrun_imgmenuinfo', { fields: { code: required }, right: 'user' }, ({ code }, { db }) => {
    const { picture, areas } = companyOf(db).imageMenus.get(code) ?? refuse(say`图片菜单[${code}]不存在`)
    return reply({ result: picture, result1: areas })
  }),
]
