/** The request names another outlet or register than the device is enrolled in. */
export class DeviceScopeMismatchError extends Error {}
export class UnknownDeviceError extends Error {}
export class DeviceRevokedError extends Error {}
