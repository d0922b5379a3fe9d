/** Slurs and coarse words, which games at work neither ask for nor take. They stand in the dictionary all the same. */

/** With everything that begins so. */
const BEGINNINGS = `
  arseh assho bastard bitch bollock bugger bullshi chickenshi clitor cocksuck coition cretin cunnil cunt darkie dickhea
  dildo faggot fagot fatso fellat fuck golliw halfbreed honkie horseshi kafir masturb molest mongoloid
  motherf mulatt negroid nigga nigge octoroon orgasm paedoph pedoph pickanin poofter porno quadroon rapist redskin retarde
  shiks shit sluts slutt sodomi spastic strumpet trollop vagin wank wetback whore`;

/**
 * These count only as whole words, because harmless words begin the same way: “anal” here does not
 * rule out “analysis”, as it would among the beginnings.
 */
const WORDS = `
  anal anus anuses arse arsed arses ass asses bohunk bohunks boob boobed boobies boobs booby chink chinks clit clits coitus
  coolie coolies coon coons crap crapped crapper crapping crappy craps cripple crippled cripples cum cums cumming dago dagoes
  dagos darky dick dicks dyke dykes fag fags fagged fagging gimp gimps gimpy gippo gook gooks goy goyim goys greaser greasers
  gringo gringos gyp gypped gypping gyps gypster harlot harlots homo homos honky hooker hookers hun huns imbecile imbeciles
  injun jap japs jew jewed jewing kike kikes kraut krauts limey limeys midget midgets mongol mongolism mongols moron
  morons nance nancy negro negroes negros nonce nonces orgies orgy pansies pansy papist papists penis penises piss
  pissed pisser pisses pissing pikey pimp pimped pimping pimps polack poof poofs porn prick pricks prostitute prostitutes pussies
  pussy raghead rape raped raper rapers rapes raping retard retards sambo semen sheeny shyster shysters skank skanks slag slags
  slut sod sodomy sods sonsofbitches spaz spic spick spics squaw squaws tit tits titties titty tranny turd turds twat twats wog wogs wop wops yid yids`;

/**
 * The lists start with a line break, so without the trim the first entry would be empty. As an
 * alternative in the pattern below, an empty entry would match every word.
 */
const listed = (words: string) => words.trim().split(/\s+/);
const words = new Set(listed(WORDS));
/**
 * Tied to the start of the word: “swank” passes although “wank” is in it. The entries go into the
 * pattern unescaped, so they must be plain letters.
 */
const beginnings = new RegExp(`^(${listed(BEGINNINGS).join('|')})`);

/**
 * Both lists are in lower case and nothing is converted here, so a word in capitals would pass.
 * The word list tests for the letters a to z before it asks.
 */
export const isUnwelcome = (word: string): boolean => words.has(word) || beginnings.test(word);
