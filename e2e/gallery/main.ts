import { createApp } from 'vue'
import '@/kit/theme/index.css'
import Gallery from './Gallery.vue'

// What the entry page gives every host.
const plain = { color: { normal: '', notnull: '', readonly: '' }, font: { size: '', bold: '' } }
Object.assign(window, { globalinfo: { label: plain, label_mobile: plain, formstyle: {} } })

createApp(Gallery).mount('#app')
