import { dirname } from 'node:path'
import { openCompany } from '../../server/company/company'
import { demoCompany } from '../../server/demo'
import { storeFormFile, type FormFile } from '../../server/setup/form-files'

/** Stores a form beside those of the demo company: `store-form.ts <database> <name> <form as JSON text>`. */
const [, , database = '', name = '', form = ''] = process.argv
const db = openCompany(dirname(database), demoCompany)
storeFormFile(db, name, JSON.parse(form) as FormFile)
db.close()
