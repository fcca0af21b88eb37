/** A setting by its path in a descriptor, such as "options.datasource". */
export function settingAt(config: object, path = ''): unknown {
  return path
    .split('.')
    .reduce<unknown>((value, name) => (value as Record<string, unknown> | undefined)?.[name], config)
}
