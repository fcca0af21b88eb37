import { relative } from 'node:path'
import ts from 'typescript'
import { typedSources } from './typed-sources.mjs'

/** Where a client asks the server for an operation by its name. */
export interface ClientCall {
  /** "web/lib/session.ts:143" */
  place: string
  /** Several where a table or a condition chooses, none where the code does not tell. */
  names: string[]
  /** What it sends, as far as types tell. */
  fields: string[]
}

/** A function that sends an operation, with what its caller gives. */
interface Sender {
  /** The operations that it sends, or the parameter that names one. */
  name: string[] | number
  /** The parameter with the fields; -1 for none. */
  fields: number
  /** What it sends with every call. */
  ownFields: string[]
}

/** What all calls go through, with the name first and then the fields. */
const firstSenders = [
  ...['callOperation', 'getSysRemotData', 'getSysRemotDataAsync'],
  // The phone app's.
  ...['getasync', 'postasync', 'sendRequest'],
]

/** All calls in the sources of the clients. Types are asked, so that tables, spreads and wrappers are followed. */
export function clientCalls(): ClientCall[] {
  const { program } = typedSources(['web', 'shell'], ['**/*.test.ts'])
  const types = program.getTypeChecker()
  const callsOf = new Map<string, ts.CallExpression[]>()
  const valuesOf = new Map<string, ts.PropertyAssignment[]>()
  const found: ClientCall[] = []

  function gather(node: ts.Node): void {
    if (ts.isCallExpression(node)) add(callsOf, lastName(node.expression), node)
    if (ts.isPropertyAssignment(node)) add(valuesOf, lastName(node.name), node)
    ts.forEachChild(node, gather)
  }

  /** The property of a type or a table that an expression reads, itself or by a destructured variable. */
  function propertyIn(expression: ts.Node): ts.Symbol | undefined {
    const symbol = types.getSymbolAtLocation(expression)
    const declaration = symbol?.valueDeclaration
    if (!declaration || !ts.isBindingElement(declaration)) return symbol
    const name = (declaration.propertyName ?? declaration.name).getText()
    return types.getTypeAtLocation(declaration.parent).getProperty(name)
  }

  /** Every text that the sources give to such a property. */
  function textsGivenTo(property: ts.Symbol): string[] {
    const declarations = new Set<ts.Node>(property.declarations)
    const isMeant = (value: ts.PropertyAssignment) => {
      const table = types.getContextualType(value.parent)
      const expected = table && types.getNonNullableType(table).getProperty(property.name)
      return [value, ...(expected?.declarations ?? [])].some((declaration) => declarations.has(declaration))
    }
    return (valuesOf.get(property.name) ?? [])
      .filter(isMeant)
      .flatMap(({ initializer }) => (ts.isStringLiteral(initializer) ? initializer.text : []))
  }

  function namesIn(expression: ts.Expression | undefined): string[] {
    if (!expression) return []
    const type = types.getTypeAtLocation(expression)
    const texts = partsOf(type).flatMap((part) => (part.isStringLiteral() ? part.value : []))
    const property = texts.length ? undefined : propertyIn(expression)
    return property ? textsGivenTo(property) : texts
  }

  /** The fields may come as a function that makes them. */
  function fieldsIn(expression: ts.Expression | undefined): string[] {
    if (!expression) return []
    const type = types.getTypeAtLocation(expression)
    const made = type.getCallSignatures().map((signature) => signature.getReturnType())
    const records = (made.length ? made : [type]).flatMap(partsOf)
    return [...new Set(records.flatMap((record) => record.getProperties().map(({ name }) => name)))]
  }

  /** Which parameter of the functions around is passed on, as it is, in a spread or called. */
  function parameterIn(expression: ts.Expression | undefined): ts.ParameterDeclaration | undefined {
    if (!expression) return undefined
    if (ts.isCallExpression(expression)) return parameterIn(expression.expression)
    if (ts.isObjectLiteralExpression(expression)) {
      return parameterIn(expression.properties.find(ts.isSpreadAssignment)?.expression)
    }
    const declaration = types.getSymbolAtLocation(expression)?.valueDeclaration
    if (declaration && ts.isVariableDeclaration(declaration)) return parameterIn(declaration.initializer)
    return declaration && ts.isParameter(declaration) ? declaration : undefined
  }

  /** Reads all calls of a function; false when there is none. */
  function follow(functionName: ts.Node, sender: Sender): boolean {
    const symbol = types.getSymbolAtLocation(functionName)
    const calls = (callsOf.get(functionName.getText()) ?? []).filter(({ expression }) => {
      const called = types.getSymbolAtLocation(
        ts.isPropertyAccessExpression(expression) ? expression.name : expression,
      )
      const isImported = called && called.flags & ts.SymbolFlags.Alias
      return (isImported ? types.getAliasedSymbol(called) : called) === symbol
    })
    for (const call of calls) read(call, sender)
    return calls.length > 0
  }

  function read(call: ts.CallExpression, sender: Sender): void {
    const name = typeof sender.name === 'number' ? typeIn(call.arguments[sender.name]) : undefined
    const names = typeof sender.name === 'number' ? namesIn(name) : sender.name
    const given = call.arguments[sender.fields]
    const fields = [...sender.ownFields, ...fieldsIn(given)]
    const nameParameter = names.length ? undefined : parameterIn(name)
    const fieldsParameter = parameterIn(given)
    const wrapper = (nameParameter ?? fieldsParameter)?.parent
    const wrapperName = wrapper && functionNameOf(wrapper)
    const isFollowed =
      wrapperName &&
      follow(wrapperName, {
        name: nameParameter ? wrapper.parameters.indexOf(nameParameter) : names,
        fields: fieldsParameter ? wrapper.parameters.indexOf(fieldsParameter) : -1,
        ownFields: fields,
      })
    if (!isFollowed) found.push({ place: placeOf(call), names, fields })
  }

  const sources = program.getSourceFiles().filter(({ fileName }) => !fileName.includes('/node_modules/'))
  sources.forEach(gather)
  for (const source of sources) {
    for (const { name } of source.statements.flatMap(declared)) {
      if (name && firstSenders.includes(name.getText())) follow(name, { name: 0, fields: 1, ownFields: [] })
    }
  }
  return found
}

function add<Value>(map: Map<string, Value[]>, key: string, value: Value): void {
  const values = map.get(key) ?? []
  values.push(value)
  map.set(key, values)
}

const partsOf = (type: ts.Type) => (type.isUnion() ? type.types : [type])

const lastName = (node: ts.Node) => (ts.isPropertyAccessExpression(node) ? node.name : node).getText()

const declared = (statement: ts.Statement): readonly ts.NamedDeclaration[] => {
  if (ts.isVariableStatement(statement)) return statement.declarationList.declarations
  return ts.isFunctionDeclaration(statement) ? [statement] : []
}

/** Scripts' forms take the name in a record: `{ type: 'sysrun_date', method: 'get' }`. */
function typeIn(argument: ts.Expression | undefined): ts.Expression | undefined {
  if (!argument || !ts.isObjectLiteralExpression(argument)) return argument
  const type = argument.properties.find((property) => property.name?.getText() === 'type')
  return type && ts.isPropertyAssignment(type) ? type.initializer : undefined
}

function functionNameOf(declaration: ts.SignatureDeclaration): ts.Node | undefined {
  if (declaration.name) return declaration.name
  return ts.isVariableDeclaration(declaration.parent) ? declaration.parent.name : undefined
}

function placeOf(call: ts.CallExpression): string {
  const source = call.getSourceFile()
  const { line } = source.getLineAndCharacterOfPosition(call.getStart())
  return `${relative('.', source.fileName)}:${line + 1}`
}
