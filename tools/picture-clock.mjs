// Loaded into the restaurant of `npm run pictures`, so that an hour of service passes in a minute: its clock is
// behind by as many minutes as the file named in MINUTES_AGO_FILE holds.
import { readFileSync, watchFile } from 'node:fs';

const file = process.env.MINUTES_AGO_FILE;
const read = () => Number(readFileSync(file, 'utf8')) * 60_000;
let behindMs = read();
watchFile(file, { persistent: false, interval: 100 }, () => {
  behindMs = read();
});

const trueNow = Date.now;
Date.now = () => trueNow() - behindMs;
globalThis.Date = new Proxy(Date, {
  construct: (target, args, made) => Reflect.construct(target, args.length ? args : [Date.now()], made),
});
