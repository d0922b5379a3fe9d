/**
 * What requests leave behind is cleared away early. Otherwise it piles up to 128 MB first, which makes nothing faster. Comes before all
 * else that the server loads, or there is such a pile already.
 */
import { setFlagsFromString } from 'node:v8';

setFlagsFromString('--semi-space-growth-factor=1');
