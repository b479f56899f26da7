import { type ConfigPlugin, withAppBuildGradle } from 'expo/config-plugins';

/** Read by Gradle from the build's environment, so that no password is written into the generated project. */
export const signingVariables = {
  storeFile: 'ANDROID_KEYSTORE',
  storePassword: 'ANDROID_KEYSTORE_PASSWORD',
  keyAlias: 'ANDROID_KEY_ALIAS',
  keyPassword: 'ANDROID_KEY_PASSWORD',
};

/** The template signs a release with its debug key, which everybody has. */
const DEBUG_KEY_IN_RELEASE =
  /(buildTypes \{[\s\S]*?\brelease \{)[^{}]*?signingConfig =? ?signingConfigs\.debug/;

const HEADING = "// A release is signed with the company's key (config/signing.ts).";

const RELEASE_SIGNING = `
${HEADING}
def missingForSigning = ${JSON.stringify(Object.values(signingVariables))}.findAll { !System.getenv(it) }
if (missingForSigning.isEmpty()) {
    def companyKey = android.signingConfigs.create("release")
    companyKey.storeFile = rootDir.parentFile.toPath().resolve(System.getenv("${signingVariables.storeFile}")).toFile()
    companyKey.storePassword = System.getenv("${signingVariables.storePassword}")
    companyKey.keyAlias = System.getenv("${signingVariables.keyAlias}")
    companyKey.keyPassword = System.getenv("${signingVariables.keyPassword}")
    android.buildTypes.getByName("release").signingConfig = companyKey
} else {
    gradle.taskGraph.whenReady { graph ->
        if (graph.allTasks.any { it.project == project && it.name ==~ /packageRelease(Bundle)?/ }) {
            throw new GradleException("A release needs the company's key. Not set: " + missingForSigning.join(", "))
        }
    }
}
`;

export const withReleaseSigning: ConfigPlugin = (config) =>
  withAppBuildGradle(config, (result) => {
    const script = result.modResults;
    if (!script.contents.includes(HEADING)) {
      script.contents = script.contents.replace(DEBUG_KEY_IN_RELEASE, '$1') + RELEASE_SIGNING;
    }
    return result;
  });
