/**
 * Unit tests find this in place of Electron, whose package would go and fetch the program. They hand in what the
 * tested function needs of it; whole windows are tested in `tests/desktop/`.
 */
export default {};
