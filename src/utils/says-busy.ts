/** How servers speak that were busy, away or in trouble, or want a new login first. */
const words = /繁忙|频繁|限流|维护中|升级中|稍[后候]再?试|处理中|(系统|服务|服务器|网络)(内部|暂时?|正在)?(异常|错误|故障|超时|不可用|升级)|登录.{0,4}(过期|失效)|(请|需要)(重新|先)?登录|\bbusy\b|too many|try again later|time ?out|unavailable|(system|internal)[ _]?(server[ _]?)?error/i;

/** Whether a refusal says only that nobody has dealt with the request: that is no answer to it, least of all a no. */
export const saysBusy = (message: string): boolean => words.test(message);
