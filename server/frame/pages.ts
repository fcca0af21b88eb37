/*
 * Answers a browser with whole pages or a redirect instead of data. The operations are open to
 * guests too, so profile itself checks for a user and otherwise offers the way to sign in. Pages
 * that only explain something share one builder, which takes their status.
 */
import { operation, RawReply } from '../core/operation'
import { markup, page } from '../core/page'

interface Profile {
  code: string
  name: string
  position: string
  department: string
  company: string
  mobile: string
  email: string
}

/**
 * The aliases must match the fields of Profile. The columns mobile and email carry no table name,
 * so a column of the same name in departments or companies would make the query ambiguous.
 */
const profileOf = `
  select p.code, p.name, p.position_name as position, d.name as department, c.name as company, mobile, email
  from people p join departments d on d.code = p.department join companies c on c.code = d.company
  where p.code = ?`

/** Pages that a browser opens itself. */
export const pageOperations = [
  operation('profile', { right: 'open', plain: true, page: true }, (_, { db, user }) => {
    const profile = user && db.one<Profile>(profileOf, user.code)
    // Guests get here without a query, as the condition above stops at the missing user.
    if (!profile) {
      return note(
        '没有登录或登录已失效，请重新登录',
        '',
        { text: '登录', address: '/zolva/go.htm#/login' },
        403,
      )
    }
    const { name, position, ...others } = profile
    const rows = [
      ['用户名', others.code],
      ['公司', others.company],
      ['部门', others.department],
      ['手机号', others.mobile],
      ['邮箱', others.email],
    ] as const
    // An empty value takes its label along, so somebody without a mobile number gets no blank
    // line.
    const known = rows.filter(([, value]) => value)
    return page(
      '基本信息',
      `<header>
        <span class="initial" aria-hidden="true">${markup(name.slice(0, 1))}</span>
        <div><h1>${markup(name)}</h1><p>${markup(position)}</p></div>
      </header>
      <dl>${known.map(([label, value]) => `<div><dt data-text>${label}</dt><dd>${markup(value)}</dd></div>`).join('')}</dl>`,
    )
  }),
  operation(
    'changepwd',
    { right: 'open', plain: true, page: true },
    () => new RawReply('', { location: '/zolva/go.htm#/pwd' }, 302),
  ),
  operation('touchpage', { right: 'open', plain: true, page: true }, () =>
    note(
      '这项功能没有手机页面',
      '请在电脑上打开它，或请管理员为它指定菜单地址。',
      { text: '返回功能导航', address: '/zolva/go.htm#/app' },
      404,
    ),
  ),
]

/**
 * All texts enter the markup as they are, so callers pass fixed ones; stored values need markup()
 * first, as in profile.
 */
function note(
  title: string,
  text: string,
  link: { text: string; address: string },
  status: number,
): RawReply {
  // An empty text stays empty here and leaves no bare paragraph.
  const explanation = text && `<p data-text>${text}</p>`
  return page(
    title,
    `<h1 data-text>${title}</h1>${explanation}<a href="${link.address}" target="_top" data-text>${link.text}</a>`,
    { status },
  )
}
