/*
 * Joins the operations of eight neighbouring modules into one list; a new module of operations has
 * to be imported and spread here to be part of it.
 */
import { frameOperations } from './frames'
import { imageMenuOperations } from './image-menus'
import { languageOperations } from './languages'
import { menuOperations } from './menu'
import { messageOperations } from './messages'
import { mobileOperations } from './mobile'
import { pageOperations } from './pages'
import { systemOperations } from './system'

export const allFrameOperations = [
  ...languageOperations,
  ...menuOperations,
  ...imageMenuOperations,
  ...messageOperations,
  ...frameOperations,
  ...mobileOperations,
  ...pageOperations,
  ...systemOperations,
]
