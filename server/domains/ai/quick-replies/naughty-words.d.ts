/** The package brings no types. */
declare module 'naughty-words' {
  /** By the codes of their languages. */
  const lists: Readonly<Record<string, readonly string[]>>;
  export default lists;
}
