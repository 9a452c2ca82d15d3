export const approvalMethods = {};
