// The least that the sign-in page could cost: its fields, the same control kit in the same theme, and nothing else.
import { createApp, h } from 'vue'
import { KitButton } from '../../web/kit/controls/button'
import { KitInput } from '../../web/kit/controls/input'
import '../../web/kit/theme/index.css'

createApp({
  render: () => [
    h(KitInput, { size: 'large', placeholder: '用户名' }),
    h(KitInput, { size: 'large', type: 'password', showPassword: true, placeholder: '密码' }),
    h(KitButton, { type: 'primary', size: 'large' }, () => '登录'),
  ],
}).mount('#app')
document.body.className = 'blue'
