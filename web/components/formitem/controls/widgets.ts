/** Widgets that forms don't know: a line for each folder. Portal pages, parts and big screens take them from here. */
export {}
