import { type ConfigPlugin, withAppBuildGradle } from 'expo/config-plugins';

/**
 * Variables of the build's environment from which Gradle reads the signing key, so that no password is
 * written into the generated project.
 */
export const signingVariables = {
  storeFile: 'ANDROID_KEYSTORE',
  storePassword: 'ANDROID_KEYSTORE_PASSWORD',
  keyAlias: 'ANDROID_KEY_ALIAS',
  keyPassword: 'ANDROID_KEY_PASSWORD',
};

const settings = (...names: string[]) => names.map((name) => `EXPO_PUBLIC_${name}`);

/** Settings that a release needs: their defaults lead to the phone itself, where no service runs. */
export const releaseSettings = {
  always: settings('API_BASE'),
  /** Settings that are needed unless a stand-in replaces the third-party services. */
  outside: settings(
    'AMAP_SERVICE_BASE',
    'AMAP_SERVICE_KEY',
    'AMAP_LIBRARY',
    'AMAP_WEB_KEY',
    'AMAP_SECURITY_CODE',
  ),
  /** Optional: without these, only the company lookup doesn't work. */
  lookups: settings(
    'LLM_ENDPOINT',
    'DEEPSEEK_ENDPOINT',
    'OPENAI_ENDPOINT',
    'SEARCH_ENDPOINT',
    'SERPAPI_ENDPOINT',
    'AIQICHA_BASE',
    'QICHACHA_BASE',
  ),
};

/** The template signs a release with its debug key, which everybody has. */
const DEBUG_KEY_IN_RELEASE =
  /(buildTypes \{[\s\S]*?\brelease \{)[^{}]*?signingConfig =? ?signingConfigs\.debug/;

const HEADING = "// A release is signed with the company's key and knows its services (config/signing.ts).";

const list = (names: readonly string[]) => JSON.stringify(names);

const RELEASE = `
${HEADING}
def notSet = { names -> names.findAll { !System.getenv(it) } }
def missingForSigning = notSet(${list(Object.values(signingVariables))})
if (missingForSigning.isEmpty()) {
    def companyKey = android.signingConfigs.create("release")
    companyKey.storeFile = rootDir.parentFile.toPath().resolve(System.getenv("${signingVariables.storeFile}")).toFile()
    companyKey.storePassword = System.getenv("${signingVariables.storePassword}")
    companyKey.keyAlias = System.getenv("${signingVariables.keyAlias}")
    companyKey.keyPassword = System.getenv("${signingVariables.keyPassword}")
    android.buildTypes.getByName("release").signingConfig = companyKey
}
gradle.taskGraph.whenReady { graph ->
    if (graph.allTasks.any { it.project == project && it.name ==~ /packageRelease(Bundle)?/ }) {
        def hasStandIn = System.getenv("EXPO_PUBLIC_OUTSIDE_BASE")
        def missing = missingForSigning + notSet(${list(releaseSettings.always)})
        if (!hasStandIn) missing += notSet(${list(releaseSettings.outside)})
        if (missing) throw new GradleException("A release needs the company's key and services. Not set: " + missing.join(", "))
        def lookups = hasStandIn ? [] : notSet(${list(releaseSettings.lookups)})
        if (lookups) logger.warn("The company lookup of this release does without what is not set: " + lookups.join(", "))
    }
}
`;

export const withReleaseSigning: ConfigPlugin = (config) =>
  withAppBuildGradle(config, (result) => {
    const script = result.modResults;
    if (!script.contents.includes(HEADING)) {
      script.contents = script.contents.replace(DEBUG_KEY_IN_RELEASE, '$1') + RELEASE;
    }
    return result;
  });
