import 'element-plus/theme-chalk/el-radio.css'
import 'element-plus/theme-chalk/el-radio-group.css'
import 'element-plus/theme-chalk/el-radio-button.css'

export {
  ElRadio as KitRadio,
  ElRadioButton as KitRadioButton,
  ElRadioGroup as KitRadioGroup,
} from 'element-plus/es/components/radio/index'
