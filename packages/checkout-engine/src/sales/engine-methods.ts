import { tillMethods } from './till-methods.ts';

export const saleMethods = { ...tillMethods };
