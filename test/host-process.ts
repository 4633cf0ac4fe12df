import { Machine } from '../host/machine';
import { HostServer } from '../host/server';
import { programFolder } from './program-folder';

/** A host in a process of its own, which a test can kill: `host-process.ts DATA PAGE PORT SERVER`. */
const [data = '', page = '', port, server = ''] = process.argv.slice(2);
const machine = new Machine({ data, program: programFolder, server }, () => undefined);
console.log(await new HostServer(machine, page).listen(Number(port)));
