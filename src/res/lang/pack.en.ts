import { mergeMobileKeys } from './mergeMobileKeys';
import mobileFlat from './mobileFlat.en.json';
import mobileHand from './mobileHand.en.json';
import translation from './translation.en.json';

export { translation };
export const mobile = mergeMobileKeys(mobileFlat, mobileHand, 'en');
