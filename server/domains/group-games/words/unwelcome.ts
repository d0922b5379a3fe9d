/** Slurs and coarse words, which games at work neither ask for nor take. They stand in the dictionary all the same. */

/** With everything that begins so. */
const BEGINNINGS = `
  arseh assho bastard bitch blackamoor bollock bugger bullshi catamite chickenshi clitor cocksuck coition cretin cunnil
  cunt darkie dickhea dildo faggot fagot fatso fellat frigg fuck golliw gypsi gypst gypsy halfbreed hermaphrod hillbill
  honkie horseshi imbecil jigaboo kafir masturb molest mongoloid motherf mulatt negroid nigga nigge nympho octoroon
  orgasm paederast paedoph papis papoose pederast pedoph pervert piccanin pickanin poofter porno quadroon queer rapist
  redneck redskin retarde schmuck shiks shit shylock sissi sissy sluts slutt sodomi spastic strumpet tosser tranni
  transvest trollop vagin wank wench wetback whore whori`;

/**
 * These count only as whole words, because many harmless words begin the same way: "ass" would
 * take "assist" with it, and "tit" would take "title". That is why plural and other forms have to
 * be listed one by one here.
 */
const WORDS = `
  anal anus anuses arse arsed arses ass asses bimbo bimbos bohunk bohunks boner boners boob boobed boobies boobs booby
  boong boongs chink chinks clit clits coitus coolie coolies coon coons crap crapped crapper crappier crappiest crapping
  crappy craps cripple crippled cripples cum cumming cums dago dagoes dagos darky dick dicks doxies doxy dyke dykes fag
  fagged fagging fags fannies fanny floozies floozy gimp gimps gimpy gippo gollywog gollywogs gook gooks goy goyim
  goyish goys greaser greasers gringo gringos gyp gypped gypper gyppers gypping gyps harlot harlotry harlots homo homos
  honky hooker hookers horny hun huns hussies hussy injun jap japs jew jewed jewfish jewing kanaka kanakas kike kikes
  kraut krauts limey limeys lubra lubras mick micks midget midgets mongol mongolism mongols moron moronic moronically
  morons nance nancy negro negroes negros nonce nonces nutter nutters ofay ofays orgies orgy pansies pansy penis penises
  perv pervs pikey pimp pimped pimping pimps piss pissed pisser pissers pisses pissing pissoir pissoirs polack pommies
  pommy ponce ponced ponces poof poofs porn prick pricks prostitute prostitutes pussier pussies pussiest pussy putz
  putzes raghead rape raped raper rapers rapes raping retard retards sambo schizo schizos semen sheeny shonk shonks
  shyster shysters skank skanks slag slagged slagging slaggy slags slut sod sodomy sods sonsofbitches spaz spic spick
  spics squaw squaws tit tits titties titty tranny turd turds twat twats whitey whiteys wog wogs wop wops yid yids`;

/**
 * Trimming matters because the text starts with a line break. Without it the split would give an
 * empty first entry, and an empty alternative in the pattern below would match every word there
 * is.
 */
const listed = (words: string) => words.trim().split(/\s+/);
const words = new Set(listed(WORDS));
/**
 * Tied to the start of the word, so "rapist" catches "rapists" but leaves "therapist" alone.
 * Without the g flag, test() keeps no position between calls, so one shared pattern can serve all
 * of them.
 */
const beginnings = new RegExp(`^(${listed(BEGINNINGS).join('|')})`);

/**
 * Both lists are in lower case and nothing is converted here, so a word has to come in lower case.
 * wordsOf sees to that by testing PLAYABLE first.
 */
export const isUnwelcome = (word: string): boolean => words.has(word) || beginnings.test(word);
