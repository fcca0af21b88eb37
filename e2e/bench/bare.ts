// The least that the sign-in page could cost: its fields, the same control kit in the same theme, and nothing else.
import { createApp, h } from 'vue'
import { KitButton } from '@/kit/controls/button'
import { KitInput } from '@/kit/controls/input'
import { Lock, User } from '@/kit/icons'
import '@/kit/theme/index.css'

createApp({
  render: () => [
    h('select', h('option', '中文')),
    h(KitInput, { size: 'large', placeholder: '用户名', prefixIcon: User }),
    h(KitInput, {
      size: 'large',
      type: 'password',
      showPassword: true,
      placeholder: '密码',
      prefixIcon: Lock,
    }),
    h('label', [h('input', { type: 'checkbox' }), '记住账号']),
    h('label', ['业务日期', h('input', { type: 'date' })]),
    h(KitButton, { type: 'primary', size: 'large' }, () => '登录'),
  ],
}).mount('#app')
document.body.className = 'blue'
